/** Which platforms are installed. The CLI's own folders say so, fast enough to be asked at every keystroke. */
import { globSync } from 'node:fs'
import { join, sep } from 'node:path'
import { listNames } from '@larkspan/system/lookAround.ts'
import { getArduinoDataDir } from '../location.ts'

/** The platform of a board id, or nothing for a text that is none, such as a board's display name. */
export function parseFQBN(fqbn: string): { vendor: string; arch: string } | undefined {
  const [, vendor, arch] = /^([^:-][^:]*):([^:]+):/.exec(fqbn) ?? []
  return vendor && arch ? { vendor, arch } : undefined
}

export function isCoreInstalled(vendor: string, arch: string): boolean {
  return listNames(join(getArduinoDataDir(), 'packages', vendor, 'hardware', arch)).length > 0
}

/** The boards of installed platforms. While there is none, all boards: the first compile installs what it needs. */
export function filterByInstalledPlatforms<Board extends { fqbn: string }>(boards: Board[]): Board[] {
  const platforms = getInstalledPlatforms()
  if (platforms.length === 0) return boards
  return boards.filter(({ fqbn }) => platforms.some((platform) => fqbn.startsWith(`${platform}:`)))
}

/** As `vendor:arch`. An uninstalled platform leaves its empty folder behind, so only one with a version counts. */
function getInstalledPlatforms(): string[] {
  return globSync('*/hardware/*/*', { cwd: join(getArduinoDataDir(), 'packages') })
    .map((path) => path.split(sep))
    .filter(([vendor]) => vendor !== 'builtin')
    .map(([vendor, , arch]) => `${vendor}:${arch}`)
}
