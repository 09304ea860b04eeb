/** Whether the machine runs on its battery. Where the system does not tell, it does not. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { listNames } from '@larkspan/system/lookAround.ts'
import { runProcess } from '@larkspan/system/runProcess.ts'

const POWER_SUPPLIES = '/sys/class/power_supply'

export async function isOnBattery(): Promise<boolean> {
  if (process.platform === 'win32')
    return import('./native/win32.ts').then(
      (windows) => windows.isMainsOffline(),
      () => false,
    )
  if (process.platform !== 'darwin') return isBatteryTheOnlySupply(POWER_SUPPLIES)
  const answer = await runProcess('pmset', ['-g', 'ps'], { timeoutMs: 5_000 })
  return answer.ok && answer.stdout.includes("'Battery Power'")
}

/** By the folder in which Linux lists the supplies. The battery of a mouse is among them, with the scope "Device". */
export function isBatteryTheOnlySupply(folder: string): boolean {
  const supplies = listNames(folder)
    .map((name) => (property: string) => propertyAt(join(folder, name, property)))
    .filter((read) => read('scope') !== 'Device')
  return (
    supplies.some((read) => read('status') === 'Discharging') &&
    !supplies.some((read) => read('type') !== 'Battery' && read('online') === '1')
  )
}

function propertyAt(path: string): string {
  try {
    return readFileSync(path, 'utf8').trim()
  } catch {
    return '' // not every supply has every property
  }
}
