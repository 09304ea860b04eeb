import { copyFileSync, mkdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import { filesIn } from '../folders.ts'
import type { Build } from './buildSketch.ts'

/** Copies all that a build has made of the whole sketch. */
export function exportFirmware({ sketch, buildPath }: Build, folder: string): void {
  mkdirSync(folder, { recursive: true })
  for (const path of filesIn(buildPath))
    if (basename(path).startsWith(`${sketch.mainFile}.`)) copyFileSync(path, join(folder, basename(path)))
}
