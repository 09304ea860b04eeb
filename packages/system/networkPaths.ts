/**
 * Paths on the network. Windows takes many seconds to miss a server, such as the school's from home, and everything
 * waits for whoever looks there meanwhile.
 */
import { readlinkSync } from 'node:fs'
import { dirname, parse, resolve, sep, win32 } from 'node:path'
import { isNetworkDrive } from './windows.ts'

/** Such as `\\server\share\Blink`. */
export const isSharePath = (path: string): boolean => process.platform === 'win32' && /^[\\/]{2}/.test(path)

/** Also under a drive letter. */
export const isOnNetwork = (path: string): boolean =>
  isSharePath(path) || (process.platform === 'win32' && isNetworkDrive(win32.parse(win32.resolve(path)).root))

/** Also of `\\?\UNC\server\share`, which has a further spelling, but not of `\\?\C:\Blink` and `\\.\COM12`. */
export function serverOf(path: string): string | undefined {
  if (process.platform !== 'win32') return undefined
  const spelt = path.replace(/^\\\?\?\\/, '//?/')
  return /^[\\/]{2}(?![?.][\\/](?:[a-z]:|com\d|pipe[\\/]))(?:[?.][\\/]unc[\\/])?([^\\/@]+)/i
    .exec(spelt)?.[1]
    ?.toLowerCase()
}

const MAX_LINKS = 32

/**
 * The share to which links on a path lead, found without a look at it: Windows signs in there at the first one, and whoever
 * runs that server can work out the user's password from it.
 */
export function shareBehind(path: string, links = MAX_LINKS): string | undefined {
  if (process.platform !== 'win32' || isSharePath(path) || links === 0) return undefined
  const { root } = parse(path)
  const names = path.slice(root.length).split(sep)
  for (const at of names.keys()) {
    const place = root + names.slice(0, at + 1).join(sep)
    const target = linkAt(place)
    if (target === undefined) continue
    if (serverOf(target)) return target
    return shareBehind(resolve(dirname(place), target, ...names.slice(at + 1)), links - 1)
  }
  return undefined
}

function linkAt(path: string): string | undefined {
  try {
    return readlinkSync(path)
  } catch {
    return undefined // any other file, or none
  }
}
