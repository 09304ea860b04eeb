/** Keeps the search path current on Windows, where installers extend it in the registry while the program runs. */
import { runProcess } from './runProcess.ts'

const REFRESH_INTERVAL_MS = 10_000
const QUERY_TIMEOUT_MS = 2_000
const ENVIRONMENT_KEYS = [
  'HKLM\\SYSTEM\\CurrentControlSet\\Control\\Session Manager\\Environment',
  'HKCU\\Environment',
]

let lastRefresh = { at: 0, done: Promise.resolve() }

/** Appends what the registry's search paths have gained, at most once in ten seconds. Never fails. */
export function refreshPathFromRegistry(): Promise<void> {
  if (process.platform === 'win32' && Date.now() - lastRefresh.at >= REFRESH_INTERVAL_MS) {
    lastRefresh = { at: Date.now(), done: appendRegistryPaths() }
  }
  return lastRefresh.done
}

/** Replaces each `%NAME%` by that variable's value; a reference to an unset variable stays as written. */
export function expandEnv(text: string): string {
  return text.replace(/%([^%]+)%/g, (reference, name: string) => process.env[name] || reference)
}

/** A Windows search path followed by those additions that it lacks, whatever their case. */
export function mergePath(current: string, additions: string): string {
  const entries = splitPath(current)
  for (const addition of splitPath(additions)) {
    if (!entries.some((entry) => entry.toLowerCase() === addition.toLowerCase())) entries.push(addition)
  }
  return entries.join(';')
}

async function appendRegistryPaths(): Promise<void> {
  const paths = await Promise.all(ENVIRONMENT_KEYS.map(queryRegPath))
  process.env.PATH = mergePath(process.env.PATH ?? '', expandEnv(paths.join(';')))
}

async function queryRegPath(key: string): Promise<string> {
  const run = await runProcess('reg', ['query', key, '/v', 'Path'], { timeoutMs: QUERY_TIMEOUT_MS })
  return (run.ok && /^\s*Path\s+REG_(?:EXPAND_)?SZ[ \t]+(.*)$/im.exec(run.stdout)?.[1]?.trim()) || ''
}

function splitPath(path: string): string[] {
  return path
    .split(';')
    .map((entry) => entry.trim())
    .filter(Boolean)
}
