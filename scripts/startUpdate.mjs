/** Starts the version that the updater has installed beside this one. It runs on whatever Node.js the machine has. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { root } from './places.mjs'

/** A version that fails sooner than this has never come up. */
const START_MS = 20_000

/** Answers its exit code; nothing when there is no newer one or it does not start, and this version must run. */
export async function startUpdate(args) {
  const folder = join(process.env.APPDATA || join(homedir(), 'AppData', 'Roaming'), 'Pelorand', 'updates')
  const mark = join(folder, 'installed.json')
  const { version = '', before } = recordIn(mark)
  const own = recordIn(join(root, 'package.json')).version
  if (version.localeCompare(own, 'en', { numeric: true }) <= 0) return undefined

  console.log(
    `Version ${version} runs, which was installed as an update of ${own}. To go back, quit it, delete ${mark}, and skip the update when it is offered again.`,
  )
  const startedAt = Date.now()
  const code = await runNodeToEnd(process.execPath, [join(folder, version, 'scripts', 'start.mjs'), ...args])
  if (!code || Date.now() - startedAt > START_MS) return code ?? 1
  console.log(`Version ${version} did not start; the one before it runs.`)
  writeFileSync(mark, JSON.stringify({ version: before, failed: version }))
  return startUpdate(args)
}

/** Passes signals on, and answers the exit code. */
export async function runNodeToEnd(node, args) {
  const child = spawn(node, args, { stdio: 'inherit' })
  const signals = ['SIGTERM', 'SIGINT', 'SIGHUP']
  // On Windows Ctrl+C reaches the core by itself, and passing a signal on would kill it before the page has saved.
  const passOn = (signal) => process.platform !== 'win32' && child.kill(signal)
  for (const signal of signals) process.on(signal, passOn)
  const [code] = await once(child, 'exit')
  for (const signal of signals) process.off(signal, passOn)
  return code
}

/** Empty when the file is missing or damaged, which must not keep the program from starting. */
function recordIn(file) {
  try {
    return { ...JSON.parse(readFileSync(file, 'utf8')) }
  } catch {
    return {}
  }
}
