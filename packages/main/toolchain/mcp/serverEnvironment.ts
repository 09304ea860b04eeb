import { delimiter, dirname } from 'node:path'
import type { MCPServerConfig } from '@larkspan/core/types/mcp.ts'

/** Through these an entry could run other code than the command that was checked when it was stored. */
const WITHHELD = [
  ...['PATH', 'LD_PRELOAD', 'LD_LIBRARY_PATH', 'DYLD_LIBRARY_PATH', 'DYLD_INSERT_LIBRARIES'],
  ...['PYTHONPATH', 'PYTHONHOME', 'NODE_OPTIONS', 'NODE_PATH'],
]
const PORTABLE_NODE = /bin[\\/]node[\\/]/

/** What a stdio server gets beside the few variables that the protocol's library passes on. */
export function serverEnvironment({ command = '', env = {} }: MCPServerConfig): Record<string, string> {
  const kept = Object.entries(env).filter(([name]) => !WITHHELD.includes(name.toUpperCase()))
  // The npx of the Node.js that plugins share looks for its `node` on the search path.
  if (PORTABLE_NODE.test(command)) kept.push(['PATH', dirname(command) + delimiter + process.env.PATH])
  return Object.fromEntries(kept)
}
