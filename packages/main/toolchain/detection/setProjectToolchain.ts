/** Binds a project to a toolchain plugin, in its descriptor. */

import { copyFileSync, existsSync } from 'node:fs'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { parseJson } from '@larkspan/core/json/jsonFields.ts'
import { textOf } from '@larkspan/system/lookAround.ts'
import { validateWithin } from '@larkspan/system/pathGuard.ts'
import { writeStoredJson } from '@larkspan/system/writeStoredFile.ts'
import { say } from '../../base/say.ts'
import { descriptorPath } from '../../workspace/project/descriptor.ts'
import { refuseInMissingProject } from '../../workspace/project/fileContent.ts'

/** Keeps every other key. Throws what the guard or the disk says; a descriptor that cannot be read is never overwritten. */
export function setProjectToolchain(projectPath: string, pluginId: string): void {
  refuseInMissingProject(projectPath)
  const path = validateWithin(projectPath, descriptorPath(projectPath))
  const stored = existsSync(path) ? readOrBackUp(path) : {}
  writeStoredJson(path, { ...stored, version: stored.version ?? 1, toolchain: pluginId })
}

/** A descriptor with a typing mistake still tells its owner the project's type, so a copy is kept. */
function readOrBackUp(path: string): Record<string, unknown> {
  const text = textOf(path)
  if (text === undefined) throw new Error(say('project.unreadable', { path }))
  const stored = parseJson(text)
  if (isRecord(stored)) return stored
  copyFileSync(path, `${path}.corrupt-${Date.now()}.bak`)
  return {}
}
