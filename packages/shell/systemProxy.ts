/** The proxy that the user has set for the whole system. Configuration scripts (PAC) are not followed. */
import { runProcess } from '@larkspan/system/runProcess.ts'

const WINDOWS_KEY = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings'

/** The address of the proxy for HTTPS, or nothing when there is none. `env` is the environment of the start. */
export async function findSystemProxy(env: NodeJS.ProcessEnv): Promise<string | undefined> {
  const found =
    env.https_proxy || env.HTTPS_PROXY || env.http_proxy || env.HTTP_PROXY || (await askDesktop(env))
  return found && (found.includes('://') ? found : `http://${found}`)
}

async function askDesktop(env: NodeJS.ProcessEnv): Promise<string | undefined> {
  if (process.platform === 'win32') {
    const values = await outputOf('reg', 'query', WINDOWS_KEY)
    const servers =
      /ProxyEnable\s+REG_DWORD\s+0x1/.test(values) && values.match(/ProxyServer\s+REG_SZ\s+(\S+)/)?.[1]
    // One address for all, or "http=…;https=…".
    return servers
      ? (servers.match(/https=([^;]+)/) ?? servers.match(/http=([^;]+)/) ?? servers.match(/^([^=]+)$/))?.[1]
      : undefined
  }
  if (process.platform === 'darwin') {
    const [, port, host] =
      (await outputOf('scutil', '--proxy')).match(
        /HTTPSEnable : 1\s+HTTPSPort : (\d+)\s+HTTPSProxy : (\S+)/,
      ) ?? []
    return host && `${host}:${port}`
  }
  if (!env.XDG_CURRENT_DESKTOP) return undefined // nobody can have set one, and asking delays the start
  const values = await outputOf('gsettings', 'list-recursively', 'org.gnome.system.proxy')
  const host = values.match(/\.https host '(.+)'/)?.[1]
  return host && values.includes("mode 'manual'")
    ? `${host}:${values.match(/\.https port (\d+)/)?.[1]}`
    : undefined
}

/** A system without the program has no such setting. */
async function outputOf(program: string, ...args: string[]): Promise<string> {
  const run = await runProcess(program, args, { timeoutMs: 2_000 })
  if (!run.ok && run.reason !== 'notStarted') throw new Error(run.error)
  return run.ok ? run.stdout : ''
}
