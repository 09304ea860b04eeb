/** The end of the core process, and the signs from outside that ask for it. */
import { releaseInstance } from '@larkspan/shell/singleInstance.ts'
import { desktop, hasDesktop } from '../../base/desktop.ts'
import { letPageSave } from '../../base/letPageSave.ts'

const SAVE_ON_SIGNAL_MS = 10_000
const STARTER_CHECK_MS = 1_000

let hasBegun = false
let wasTold = false

export const isQuitting = (): boolean => hasBegun || wasTold

/** Closes the window without asking the page, runs the shutdown and exits. Further calls change nothing. */
export async function quit(): Promise<void> {
  if (hasBegun) return
  hasBegun = true
  // The window goes first: what was typed into it from now on would not be saved.
  await Promise.allSettled([
    hasDesktop() && desktop().stop(),
    loadShutdown().then(({ cleanup }) => cleanup()),
  ])
  process.on('exit', releaseInstance) // after those who still write as the process ends
  process.exit(0)
}

/** Lets the page save, without asking anybody, and quits. */
export async function saveAndEnd(): Promise<void> {
  if (wasTold) return
  wasTold = true
  await savePage()
  await quit()
}

const savePage = async () => hasDesktop() && letPageSave(SAVE_ON_SIGNAL_MS, { mustGo: true })

/** From now on a signal, or the end of the process that `LARKSPAN_STARTER` names, saves and quits. */
export function quitWhenTold(): void {
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP']) process.on(signal, saveAndEnd)

  // npm hands a signal only to the shell that it started, so all that arrives here is that the shell is gone.
  const starter = Number(process.env.LARKSPAN_STARTER)
  delete process.env.LARKSPAN_STARTER
  const parent = process.ppid
  if (starter)
    setInterval(
      () => (process.ppid !== parent || !isRunning(starter)) && saveAndEnd(),
      STARTER_CHECK_MS,
    ).unref()
}

/** No signal tells Node.js that the user signs out of Windows or that the machine restarts. */
export async function quitWithSession(): Promise<void> {
  if (process.platform !== 'win32') return
  const { followSessionEnd } = await import('@larkspan/shell/native/sessionEnd.ts')
  followSessionEnd({ save: savePage, end: saveAndEnd })
}

/**
 * Loaded late, because the table names every service and this file is needed before the window is asked for; but well
 * before the end, by when an update may have replaced the files.
 */
export const loadShutdown = () => import('./shutdownSteps.ts')

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}
