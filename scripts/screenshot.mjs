/** `npm run screenshot`: takes the README's picture anew. */
import { buildPage } from './buildPage.mjs'
import { inTurn } from './inTurn.mjs'
import { runNode, setUp } from './setup.mjs'

await inTurn(() => {
  setUp('test')
  buildPage()
})
process.exitCode = runNode(['tests/support/takeScreenshot.ts'])
