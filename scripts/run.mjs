/** Runs a file on the project's own Node.js, with the packages that it needs. For the commands that need no more than that. */
import { installPackages, projectNode } from './setup.mjs'
import { runNodeToEnd } from './startUpdate.mjs'

installPackages()
process.exit((await runNodeToEnd(projectNode, process.argv.slice(2))) ?? 1)
