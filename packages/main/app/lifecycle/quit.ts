/** The end of the core process, and the signs from outside that ask for it. */
import { desktop, hasDesktop } from '../../base/desktop.ts'
import { letPageSave } from '../../base/letPageSave.ts'

const SAVE_ON_SIGNAL_MS = 10_000
const STARTER_CHECK_MS = 1_000

let hasBegun = false

export const isQuitting = (): boolean => hasBegun

/** Closes the window without asking the page, runs the shutdown and exits. Further calls change nothing. */
export async function quit(): Promise<void> {
  if (hasBegun) return
  hasBegun = true
  // The window goes first: what was typed into it from now on would not be saved.
  await Promise.allSettled([hasDesktop() && desktop().stop(), shutDownServices()])
  process.exit(0)
}

/** From now on a signal, or the end of the process that `LARKSPAN_STARTER` names, lets the page save and quits. */
export function quitWhenTold(): void {
  let wasTold = false
  const saveAndQuit = async () => {
    if (wasTold) return
    wasTold = true
    if (hasDesktop()) await letPageSave(SAVE_ON_SIGNAL_MS, { mustGo: true })
    await quit()
  }
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP']) process.on(signal, saveAndQuit)

  // npm hands a signal only to the shell that it started, so all that arrives here is that the shell is gone.
  const starter = Number(process.env.LARKSPAN_STARTER)
  delete process.env.LARKSPAN_STARTER
  const parent = process.ppid
  if (starter)
    setInterval(
      () => (process.ppid !== parent || !isRunning(starter)) && saveAndQuit(),
      STARTER_CHECK_MS,
    ).unref()
}

/** Loaded late, because the table names every service and this file is needed before the window is asked for. */
async function shutDownServices(): Promise<void> {
  const { cleanup } = await import('./shutdownSteps.ts')
  await cleanup()
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}
