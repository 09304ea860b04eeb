import { createRequire } from 'node:module'

/** The protocol's own test server, for Node.js to run. Its argument names the transport; `PORT` is where it listens. */
export const REFERENCE_SERVER = createRequire(import.meta.url).resolve(
  '@modelcontextprotocol/server-everything/dist/index.js',
)
