/** `npm run screenshot`: takes the README's picture anew. */
import { buildPage } from './buildPage.mjs'
import { runNode, setUp } from './setup.mjs'

setUp('test')
buildPage()
process.exitCode = runNode(['tests/support/takeScreenshot.ts'])
