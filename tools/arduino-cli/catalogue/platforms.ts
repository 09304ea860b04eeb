/** Platforms (cores) as they lie on the disk: `packages/<vendor>/hardware/<architecture>/<version>`. */
import { join } from 'node:path'
import { dataFolder, subfolders } from '../folders.ts'
import { type Properties, readProperties } from '../properties.ts'
import { byVersion } from './search.ts'

export interface Platform {
  /** `vendor:architecture` */
  id: string
  vendor: string
  architecture: string
  name: string
  version: string
  folder: string
  properties: Properties
  boardProperties: Properties
}

/** The newest installed release of each platform. */
export function installedPlatforms(): Platform[] {
  return [...new Map(platformsIn(dataFolder).map((platform) => [platform.id, platform])).values()]
}

/** Every release below a folder, oldest first. */
export function platformsIn(root: string): Platform[] {
  return subfolders(join(root, 'packages'))
    .flatMap((vendor) => {
      const hardware = join(root, 'packages', vendor, 'hardware')
      return subfolders(hardware).flatMap((architecture) =>
        subfolders(join(hardware, architecture)).map((version) =>
          readPlatform(vendor, architecture, join(hardware, architecture, version)),
        ),
      )
    })
    .sort(byVersion)
}

export function readPlatform(vendor: string, architecture: string, folder: string): Platform {
  const id = `${vendor}:${architecture}`
  const properties = readProperties(join(folder, 'platform.txt'), join(folder, 'platform.local.txt'))
  return {
    id,
    vendor,
    architecture,
    name: properties.get('name') ?? id,
    version: properties.get('version') ?? '',
    folder,
    properties,
    boardProperties: readProperties(join(folder, 'boards.txt'), join(folder, 'boards.local.txt')),
  }
}

/** The compilers and uploaders that a real Arduino CLI or IDE has installed, as its platforms' recipes name them. */
export function installedTools(vendor: string): Properties {
  const tools = join(dataFolder, 'packages', vendor, 'tools')
  return new Map(
    subfolders(tools).flatMap((name) =>
      subfolders(join(tools, name)).map((version) => [
        `runtime.tools.${name}.path`,
        join(tools, name, version),
      ]),
    ),
  )
}
