/** The one desktop layer of this process, for everybody who needs a window, a chooser or the page. */
import type { Shell } from '@larkspan/shell/types.ts'

let shell: Shell | undefined

export function setDesktop(started: Shell): void {
  shell = started
}

/** Throws before start-up has made it. */
export function desktop(): Shell {
  if (!shell) throw new Error('The desktop layer has not been started')
  return shell
}

export const hasDesktop = (): boolean => shell !== undefined
