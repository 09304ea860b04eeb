/** Runs a file on the project's own Node.js, with the packages that it needs. For the commands that need no more than that. */
import { inTurn } from './inTurn.mjs'
import { projectNode } from './places.mjs'
import { installPackages } from './setup.mjs'
import { runNodeToEnd } from './startUpdate.mjs'

await inTurn(installPackages)
process.exit((await runNodeToEnd(projectNode, process.argv.slice(2))) ?? 1)
