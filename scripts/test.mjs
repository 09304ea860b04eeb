/** `npm test`: installs what is missing, then every check and every test. `npm test -- git` runs only files named so. */
import { inTurn } from './inTurn.mjs'
import { runNode, setUp } from './setup.mjs'

const wanted = process.argv.slice(2)
await inTurn(() => setUp(/--project[ =]modules/.test(wanted.join(' ')) ? 'modules' : 'test'))
const checked = runNode(['scripts/check.mjs'])
const tested = runNode(['node_modules/vitest/vitest.mjs', 'run', ...wanted])
process.exitCode = checked || tested
