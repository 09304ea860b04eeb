/** Binds a project to a toolchain plugin, in its descriptor. */
import { copyFileSync, existsSync, readFileSync } from 'node:fs'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { writeStoredJson } from '@larkspan/system/writeStoredFile.ts'
import { descriptorPath } from '../../workspace/project/descriptor.ts'

/** Keeps every other key. Throws what the disk says; a descriptor that cannot be read is never overwritten. */
export function setProjectToolchain(projectPath: string, pluginId: string): void {
  const path = descriptorPath(projectPath)
  const stored = existsSync(path) ? readOrBackUp(path) : {}
  writeStoredJson(path, { ...stored, version: stored.version ?? 1, toolchain: pluginId })
}

/** A descriptor with a typing mistake still tells its owner the project's type, so a copy is kept. */
function readOrBackUp(path: string): Record<string, unknown> {
  try {
    const stored: unknown = JSON.parse(readFileSync(path, 'utf8'))
    if (isRecord(stored)) return stored
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error
  }
  copyFileSync(path, `${path}.corrupt-${Date.now()}.bak`)
  return {}
}
