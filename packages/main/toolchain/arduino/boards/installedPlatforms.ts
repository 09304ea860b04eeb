/** Which platforms are installed. The CLI's own folders say so, fast enough to be asked at every keystroke. */
import { globSync } from 'node:fs'
import { join, sep } from 'node:path'
import { getWorkspacePath } from '../../../base/settings/store.ts'
import { getServingDataDir } from '../../plugins/arduinoLocation.ts'

/** The platform of a board id, or nothing for a text that is none, such as a board's display name. */
export function parseFQBN(fqbn: string): { vendor: string; arch: string } | undefined {
  const [, vendor, arch] = /^([^:-][^:]*):([^:]+):/.exec(fqbn) ?? []
  return vendor && arch ? { vendor, arch } : undefined
}

export function isCoreInstalled(vendor: string, arch: string): boolean {
  return getInstalledPlatforms().includes(`${vendor}:${arch}`)
}

/** The boards of installed platforms. While there is none, all boards: the first compile installs what it needs. */
export function filterByInstalledPlatforms<Board extends { fqbn: string }>(boards: Board[]): Board[] {
  const platforms = getInstalledPlatforms()
  if (platforms.length === 0) return boards
  return boards.filter(({ fqbn }) => platforms.some((platform) => fqbn.startsWith(`${platform}:`)))
}

/** As `vendor:arch`: those that the CLI has installed, and those that the user has put into the workspace by hand. */
function getInstalledPlatforms(): string[] {
  // An uninstalled platform leaves its empty folder behind, so only one with a version counts.
  const managed = pathsIn(join(getServingDataDir(), 'packages'), '*/hardware/*/*')
    .filter(([vendor]) => vendor !== 'builtin')
    .map(([vendor, , arch]) => `${vendor}:${arch}`)
  const byHand = pathsIn(join(getWorkspacePath(), 'hardware'), '*/*/boards.txt')
  return [...managed, ...byHand.map(([vendor, arch]) => `${vendor}:${arch}`)]
}

const pathsIn = (cwd: string, pattern: string) => globSync(pattern, { cwd }).map((path) => path.split(sep))
