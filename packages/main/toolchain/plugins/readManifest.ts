/** Reads the manifest of a plugin's package. What passes here is trusted to have the manifest's shape. */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Language } from '@larkspan/core/i18n/lookup.ts'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { type Fields, fieldsOf } from '@larkspan/core/json/jsonFields.ts'
import { isPluginId, validateManifest } from '@larkspan/core/plugins/validateManifest.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { PluginManifest } from '@larkspan/core/types/plugin.ts'
import { appLanguage, say } from '../../base/say.ts'
import { getWorkspacePath } from '../../base/settings/store.ts'
import { DEPENDENCY_FOLDER_NAME } from './folders.ts'

export const MANIFEST_FILE = 'plugin.json'

/** Throws a message for the user that lists every problem which `findProblems` knows. */
export function readManifest(
  folder: string,
  findProblems: (manifest: Fields, language: Language) => string[] = validateManifest,
): PluginManifest {
  const file = findManifestFile(folder)
  if (!file && existsSync(join(folder, 'library.properties')))
    throw new Error(say('plugins.manifest.isLibrary', { folder: join(getWorkspacePath(), 'libraries') }))
  if (!file) throw new Error(say('plugins.manifest.notFound'))
  const manifest = parseManifest(file)
  const id = String(manifest.id)
  if (!isPluginId(manifest.id)) throw new Error(say('plugins.manifest.badId', { id }))
  if (id === DEPENDENCY_FOLDER_NAME) throw new Error(say('plugins.manifest.reservedId', { id }))
  const problems = findProblems(manifest, appLanguage())
    .map((problem) => `\n- ${problem}`)
    .join('')
  if (problems) throw new Error(say('plugins.manifest.invalid', { id, problems }))
  return manifest as unknown as PluginManifest
}

export function findManifestFile(folder: string): string | undefined {
  return [MANIFEST_FILE, 'manifest.json'].map((name) => join(folder, name)).find((path) => existsSync(path))
}

function parseManifest(file: string): Record<string, unknown> {
  try {
    const manifest: unknown = JSON.parse(readFileSync(file, 'utf8').replace(/^\uFEFF/, ''))
    const missing = ['id', 'name', 'version'].filter((key) => !fieldsOf(manifest)[key])
    if (isRecord(manifest) && missing.length === 0) return manifest
    throw new Error(say('plugins.manifest.incomplete', { fields: missing.join(', ') }))
  } catch (error) {
    throw new Error(say('plugins.manifest.unreadable', { reason: errorText(error) }))
  }
}
