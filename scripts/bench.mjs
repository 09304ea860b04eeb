/** `npm run bench`: the speed table, each figure beside its floor. `npm run bench -- editor` measures only files named so. */
import { buildPage } from './buildPage.mjs'
import { inTurn } from './inTurn.mjs'
import { runNode, setUp } from './setup.mjs'

await inTurn(() => {
  setUp('test')
  buildPage()
})
process.exitCode = runNode(['tests/support/printBench.ts', ...process.argv.slice(2)])
