/** Serves a script from the command line: `node tools/model-server/main.ts script.json [port]`. */
import { readFileSync } from 'node:fs'
import { startModelServer } from './startModelServer.ts'

const [scriptFile, port] = process.argv.slice(2)
if (!scriptFile) {
  console.error('Usage: node tools/model-server/main.ts <file with a JSON list of replies> [port]')
  process.exit(2)
}
const server = await startModelServer(JSON.parse(readFileSync(scriptFile, 'utf8')), {
  port: Number(port ?? 0),
})
console.log(server.url)
