/** Making a folder appear whole or not at all. */
import { existsSync, mkdirSync, renameSync, rmSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'

/** Lets `fill` work in a hidden sibling, then moves that into place, unless another run was there first. */
export function fillFolder(folder: string, fill: (sibling: string) => void): void {
  const sibling = join(dirname(folder), `.${basename(folder)}-${process.pid}`)
  mkdirSync(sibling, { recursive: true })
  try {
    fill(sibling)
    try {
      renameSync(sibling, folder)
    } catch (error) {
      if (!existsSync(folder)) throw error
    }
  } finally {
    rmSync(sibling, { recursive: true, force: true })
  }
}
