/** Turns a folder into the record that the rest of the program works with. */

import { stat } from 'node:fs/promises'
import { basename, dirname, resolve } from 'node:path'
import { detectProjectType } from '@larkspan/core/project/detectProjectType.ts'
import type { ProjectFileEntry, ProjectInfo } from '@larkspan/core/types/project.ts'
import { say } from '../../base/say.ts'
import { readBoardDefaults } from './boardDefaults.ts'
import { readDescriptor } from './descriptor.ts'
import { projectPlugins } from './projectPlugins.ts'
import { scanProjectFiles } from './scanProjectFiles.ts'

const DESCRIBED_TYPES = ['arduino', 'firmware', 'product']
const CACHE_SIZE = 8
const CACHE_LIFE_MS = 2000

const cache = new Map<string, { project: ProjectInfo; loadedAt: number }>()

/** A file's path loads the folder that holds it. Rejects when the path is gone or the folder cannot be listed. */
export async function loadProject(path: string): Promise<ProjectInfo> {
  const found = await stat(path).catch(() => undefined)
  if (!found) throw new Error(say('project.notFound', { path }))
  const folder = found.isDirectory() ? resolve(path) : dirname(resolve(path))
  const files = await scanProjectFiles(folder)
  return {
    name: basename(folder),
    path: folder,
    mainFile: files.find((file) => !file.isDir && file.name.endsWith('.ino'))?.path ?? '',
    files,
    ...readBoardDefaults(folder),
    ...resolveType(folder, files),
  }
}

/** For callers that ask often and can live with an answer that is two seconds old. */
export async function loadProjectCached(path: string): Promise<ProjectInfo> {
  const key = resolve(path)
  const cached = cache.get(key)
  if (cached && Date.now() - cached.loadedAt < CACHE_LIFE_MS) return cached.project
  const project = await loadProject(key)
  cache.delete(key)
  cache.set(key, { project, loadedAt: Date.now() })
  if (cache.size > CACHE_SIZE) cache.delete(cache.keys().next().value!)
  return project
}

/** The descriptor holds over a plugin's claim, and that over the guess from the file names. */
function resolveType(
  folder: string,
  files: ProjectFileEntry[],
): Pick<ProjectInfo, 'projectType' | 'pelorandConfig'> {
  const descriptor = readDescriptor(folder)
  const knownTypes = [...DESCRIBED_TYPES, ...projectPlugins.activeTypes()]
  if (descriptor?.projectType && knownTypes.includes(descriptor.projectType)) {
    return { projectType: descriptor.projectType, pelorandConfig: descriptor }
  }
  const names = files.filter((file) => !file.isDir).map((file) => file.name)
  return { projectType: projectPlugins.claimedType(folder) ?? detectProjectType(names) }
}
