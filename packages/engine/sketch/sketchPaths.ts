/** Where a project's sketch lies. The Arduino CLI wants a folder that holds a main file named after it. */
import { existsSync } from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
import type { Language } from '@larkspan/core/i18n/lookup.ts'
import { tMain } from '@larkspan/core/i18n/mainTexts.ts'
import { isFile, listNames } from '@larkspan/system/lookAround.ts'

const MAX_LEVELS_TO_ROOT = 7

/** The project's own folder, or its `firmware` folder when the sketch is kept there. */
export function resolveSketchDir(projectPath: string): string {
  if (!projectPath) return projectPath
  const project = resolve(projectPath)
  if (isFile(join(project, `${basename(project)}.ino`))) return project
  const firmware = join(project, 'firmware')
  return sketchFilesIn(firmware).length > 0 ? firmware : project
}

/** The nearest folder at or above `start` that holds a project descriptor; `start` itself when none does. */
export function findProjectRoot(start: string): string {
  if (!start) return start
  let folder = resolve(start)
  for (let level = 0; level <= MAX_LEVELS_TO_ROOT; level++, folder = dirname(folder)) {
    if (existsSync(join(folder, '.pelorand.json'))) return folder
  }
  return resolve(start)
}

/** Says in plain words that the main file is misnamed, before the CLI says it tersely; null when it is not. */
export function sketchNamingError(sketchDir: string, language?: Language): string | null {
  const names = sketchFilesIn(sketchDir)
  const base = basename(sketchDir)
  const comparable = (name: string) => (process.platform === 'win32' ? name.toLowerCase() : name)
  if (names.length === 0 || names.map(comparable).includes(comparable(`${base}.ino`))) return null
  return tMain('toolchain.sketchMisnamed', language, {
    names: names.slice(0, 3).join(tMain('common.listSeparator', language)),
    base,
  })
}

function sketchFilesIn(folder: string): string[] {
  return listNames(folder).filter((name) => /\.ino$/i.test(name))
}
