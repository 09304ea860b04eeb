/** `npm test`: installs what is missing, then every check and every test. `npm test -- git` runs only files named so. */
import { runNode, setUp } from './setup.mjs'

setUp('test')
const checked = runNode(['scripts/check.mjs'])
const tested = runNode(['node_modules/vitest/vitest.mjs', 'run', ...process.argv.slice(2)])
process.exitCode = checked || tested
