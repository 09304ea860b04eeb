/** Names that Windows refuses to its users. Node.js can make some of them all the same, and nothing else then opens or deletes them. */
import { parse } from 'node:path'

/** With any ending: "nul.h" is the device too. */
const DEVICE = /^(con|prn|aux|nul|conin\$|conout\$|(com|lpt)[\d¹²³]) *(\.|$)/i
const NOT_IN_NAMES = /[<>:"|?*\0-\x1f]|[. ]$/

/** The first name in a resolved path that no file or folder of this system should have. Others than Windows take any. */
export function findReservedName(path: string): string | undefined {
  if (process.platform !== 'win32') return undefined
  const names = path.slice(parse(path).root.length).split(/[\\/]/)
  return names.find((name) => DEVICE.test(name) || NOT_IN_NAMES.test(name))
}
