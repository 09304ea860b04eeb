/** The tray icon, by which a hidden window is called back and the program is ended. */
import { join } from 'node:path'
import type { Tray, TrayMenu } from '@larkspan/shell/types.ts'
import { desktop } from '../../base/desktop.ts'
import { resourcesFolder } from '../../base/folders.ts'
import { say } from '../../base/say.ts'
import { agentCounts } from '../../unattended/background/backgroundRuns.ts'
import { scheduleTrayMenu } from '../../unattended/schedule/trayMenu.ts'

interface TrayDeps {
  showWindow(): void
  quit(): void
}

let shown: { tray: Tray; deps: TrayDeps } | undefined

export const isAppTrayReady = (): boolean => shown !== undefined

/** Where the system has no tray, the program goes on without. */
export async function setupAppTray(deps: TrayDeps): Promise<void> {
  const tray = await desktop().openTray(join(resourcesFolder, 'icons'), buildMenu(deps))
  if (!tray) return
  shown = { tray, deps }
  refreshAppTray() // something may have changed while it started
  void tray.ended.then(() => {
    if (!shown) return
    shown = undefined
    console.warn('[tray] The icon has gone')
    deps.showWindow() // nothing else would lead back to it
  })
}

/** For whoever changes what `buildMenu` reads. */
export function refreshAppTray(): void {
  shown?.tray.update(buildMenu(shown.deps))
}

export function destroyAppTray(): void {
  shown?.tray.destroy()
  shown = undefined
}

function buildMenu({ showWindow, quit }: TrayDeps): TrayMenu {
  const schedule = scheduleTrayMenu(showWindow)
  const agents = { ...agentCounts() }
  const areAtRest = Object.values(agents).every((count) => count === 0)
  return {
    tooltip: schedule.tooltip + (areAtRest ? '' : say('tray.agentsSuffix', agents)),
    entries: [
      ...schedule.state,
      { label: say('tray.agents', agents), isHidden: areAtRest, run: showWindow },
      'separator',
      schedule.masterSwitch,
      { label: say('tray.show'), run: showWindow },
      { label: say('tray.quit'), run: quit },
    ],
  }
}
