/** The platforms that can be installed without a network: the system's AVR core, and those of the stand-in's index. */
import { cpSync, existsSync, mkdirSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { dataFolder, indexFolder } from '../folders.ts'
import { fillFolder } from './fillFolder.ts'
import { installedPlatforms, type Platform, platformsIn, readPlatform } from './platforms.ts'

const SYSTEM_PLATFORM = '/usr/share/arduino/hardware/arduino/avr'
/** Debian's core uses `DECIMAL_DIG`, which Debian's avr-gcc defines for C only. */
const SYSTEM_PLATFORM_MEND = 'compiler.cpp.extra_flags=-DDECIMAL_DIG=__DECIMAL_DIG__\n'

/** Every release, those of one platform from the oldest to the newest. */
export function indexedPlatforms(): Platform[] {
  const system = existsSync(SYSTEM_PLATFORM) ? [readPlatform('arduino', 'avr', SYSTEM_PLATFORM)] : []
  return [...system, ...platformsIn(indexFolder)]
}

/** Puts a release into the data folder. Throws for one that the index only lists. */
export function installPlatform(release: Platform, onProgress?: (percent: number) => void): void {
  const { id, vendor, architecture, version, folder } = release
  if (release.properties.has('listed_only'))
    throw new Error(
      `Error during install: ${id}@${version} must be downloaded, which takes the real Arduino CLI`,
    )
  fillFolder(join(dataFolder, 'packages', vendor, 'hardware', architecture, version), (target) => {
    // The system's files are linked, so that they follow its updates.
    const isSystem = folder === SYSTEM_PLATFORM
    readdirSync(folder).forEach((name, done, names) => {
      if (isSystem) symlinkSync(join(folder, name), join(target, name))
      else cpSync(join(folder, name), join(target, name), { recursive: true })
      onProgress?.((100 * (done + 1)) / names.length)
    })
    if (isSystem) writeFileSync(join(target, 'platform.local.txt'), SYSTEM_PLATFORM_MEND)
  })
}

/** Makes `arduino:avr` present at the first run on a data folder; a user who removes it keeps it removed. */
export function installSystemPlatformOnce(): void {
  const mark = join(dataFolder, '.stand-in-prepared')
  if (existsSync(mark)) return
  const release = indexedPlatforms().find(({ folder }) => folder === SYSTEM_PLATFORM)
  if (!release) return
  if (!installedPlatforms().some(({ id }) => id === release.id)) installPlatform(release)
  mkdirSync(dataFolder, { recursive: true })
  writeFileSync(mark, '')
}
