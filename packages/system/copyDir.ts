import { cp } from 'node:fs/promises'

/** Copies a folder with all in it, over files of the same name. Links stay links and are not followed. */
export function copyDir(source: string, target: string): Promise<void> {
  return cp(source, target, { recursive: true, verbatimSymlinks: true })
}
