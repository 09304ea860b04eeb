/** The local TCP ports of backends: finding a free one, handing it over, and asking who answers on one. */
import { once } from 'node:events'
import { type AddressInfo, connect, createServer } from 'node:net'
import type { PluginBackend } from '@larkspan/core/types/plugin.ts'
import { runProcess } from '@larkspan/system/runProcess.ts'

const LOOPBACK = '127.0.0.1'
const LISTENER_QUERY_TIMEOUT_MS = 3_000

/** Such a backend is ready when its port answers; any other when its process stays alive. */
export const hasPortContract = ({ type, readiness }: PluginBackend): boolean =>
  type !== 'process' || readiness?.kind === 'tcp'

/** The arguments with the port after their first `--port`, which is added where it is missing. */
export function injectPort(args: readonly string[], port: number): string[] {
  const flag = args.indexOf('--port')
  return flag < 0 ? [...args, '--port', String(port)] : args.toSpliced(flag + 1, 1, String(port))
}

export async function getFreePort(): Promise<number> {
  const server = createServer().listen(0, LOOPBACK)
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  await once(server.close(), 'close')
  return port
}

export async function tcpProbe(port: number, timeoutMs: number): Promise<boolean> {
  const socket = connect(port, LOOPBACK)
  try {
    // Timers run before I/O. After a busy stretch, a connection that was made long ago is to be seen first.
    const timedOut = new AbortController()
    socket.setTimeout(timeoutMs, () => setImmediate(() => timedOut.abort()))
    await once(socket, 'connect', { signal: timedOut.signal })
    return true
  } catch {
    return false
  } finally {
    socket.destroy()
  }
}

/** The process that listens on a port; nothing when there is none or the system does not tell. */
export async function getListeningPid(port: number): Promise<number | undefined> {
  // Windows tells the state in its own language; only who listens has no address on the other side.
  const [program, args, pidPattern] =
    process.platform === 'win32'
      ? [
          'netstat',
          ['-ano'],
          new RegExp(`TCP\\s+127\\.0\\.0\\.1:${port}\\s+0\\.0\\.0\\.0:0\\s+\\S+\\s+(\\d+)`),
        ]
      : ['lsof', ['-t', `-iTCP:${port}`, '-sTCP:LISTEN'], /^(\d+)/]
  const run = await runProcess(program, args, { timeoutMs: LISTENER_QUERY_TIMEOUT_MS })
  return (run.ok && Number(pidPattern.exec(run.stdout)?.[1])) || undefined
}
