/**
 * Paths on the network. Windows takes many seconds to miss a server, such as the school's from home, and everything
 * waits for whoever looks there meanwhile.
 */
import { win32 } from 'node:path'
import { isNetworkDrive } from './windows.ts'

/** Such as `\\server\share\Blink`. */
export const isSharePath = (path: string): boolean => process.platform === 'win32' && /^[\\/]{2}/.test(path)

/** Also under a drive letter. */
export const isOnNetwork = (path: string): boolean =>
  isSharePath(path) || (process.platform === 'win32' && isNetworkDrive(win32.parse(win32.resolve(path)).root))
