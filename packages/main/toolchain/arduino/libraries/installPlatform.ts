/** Installing a platform for the board manager: long downloads break off, so it is tried more than once. */
import { setTimeout as delay } from 'node:timers/promises'
import { sendToPage } from '../../../base/events.ts'
import { oneCoreAtATime } from '../cli/oneInstallAtATime.ts'
import { withVersion } from '../cli/operands.ts'
import { percentIn } from '../cli/percentIn.ts'
import { runCli } from '../cli/runCli.ts'
import { announcePlatform } from '../daemon/refreshDaemon.ts'

const ATTEMPTS = 3
const RETRY_DELAY_MS = 2_000
/** More may still be downloaded, so counting tools never says that all is done. */
const MAX_COUNTED_PERCENT = 95

/** Sends its progress to the page; throws the last attempt's reason. */
export const installPlatform = (id: string, version?: string, signal?: AbortSignal): Promise<void> =>
  oneCoreAtATime(() => install(id, version, signal), signal)

async function install(id: string, version?: string, signal?: AbortSignal): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    const progressOf = followInstall()
    const run = await runCli(['core', 'install', withVersion(id, version)], {
      signal,
      onLine: (line, type) => {
        sendToPage('core:installProgress', { id, type, line })
        const percent = progressOf(line)
        if (percent !== undefined) sendToPage('core:installProgress', { id, percent, line })
      },
    })
    if (!run.ok) throw new Error(run.error)
    if (run.code === 0) break
    if (attempt === ATTEMPTS) throw new Error(`core install exited with code ${run.code}`)
    const line = `Download interrupted, retrying (${attempt}/${ATTEMPTS})...`
    sendToPage('core:installProgress', { id, type: 'stdout', line })
    await delay(RETRY_DELAY_MS, undefined, { signal })
  }
  await announcePlatform(id)
}

/** Reads the lines of one install: a download tells its own percentage, then it is the share of tools installed. */
export function followInstall(): (line: string) => number | undefined {
  let downloaded = 0
  let installed = 0
  return (line) => {
    if (/already downloaded/.test(line) || (line.endsWith(' downloaded') && !line.includes('already')))
      downloaded++
    if (/^\S+ installed$|^Platform .* installed/.test(line)) {
      installed++
      if (downloaded > 0) return Math.min(MAX_COUNTED_PERCENT, Math.round((installed / downloaded) * 100))
    }
    return /download|% of|B \/ [\d.]+ \w*B\s|^[\d.]+\s*%/i.test(line) ? percentIn(line) : undefined
  }
}
