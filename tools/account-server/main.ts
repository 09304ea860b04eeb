/** Serves an account service until it is stopped: `node main.ts [upstream address] [port]`. */
import { startAccountServer } from './startAccountServer.ts'

const [upstream, port = '0'] = process.argv.slice(2)
const { UPSTREAM_KEY: upstreamKey, UPSTREAM_MODEL: upstreamModel } = process.env
const server = await startAccountServer({ upstream, upstreamKey, upstreamModel, port: Number(port) })
server.users.onMail = ({ email, purpose, code }) => console.log(`Mail to ${email} (${purpose}): ${code}`)
console.log(server.url)
