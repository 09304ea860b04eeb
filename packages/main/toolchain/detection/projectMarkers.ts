/** Recognising a project by its files: by the markers that a plugin declares, and by those the program knows. */
import { existsSync } from 'node:fs'
import { basename, join } from 'node:path'
import { detectProjectType } from '@larkspan/core/project/detectProjectType.ts'
import type { PluginManifest } from '@larkspan/core/types/plugin.ts'
import { listNames, textWithin, walkFiles } from '@larkspan/system/lookAround.ts'
import { paced } from '@larkspan/system/paced.ts'
import { isHiddenFolder } from '../../workspace/project/scanProjectFiles.ts'

const MAX_DEPTH = 8
/** No name is as long, and a regular expression cannot be of any length. */
const MAX_PATTERN_CHARS = 1_000

/** Whether one of the plugin's markers is in the folder. */
export function matchProjectDetection(folder: string, manifest: PluginManifest): boolean {
  return (manifest.projectDetection?.markers ?? []).some(({ file, contains }) => {
    const path = resolveMarkerFile(folder, String(file ?? ''))
    return path !== undefined && (contains ? textWithin(folder, path)?.includes(contains) : existsSync(path))
  })
}

/** The project type of the first of these plugins that recognises the folder as one of its type. */
export function claimedProjectType(folder: string, manifests: PluginManifest[]): string | undefined {
  return manifests.find(
    (manifest) => manifest.projectDetection?.type && matchProjectDetection(folder, manifest),
  )?.projectDetection?.type
}

/** Whether a sketch or a firmware project's configuration lies anywhere among the folder's sources. */
export async function holdsFirmware(folder: string): Promise<boolean> {
  const isMarker = (names: string[]) => ['arduino', 'firmware'].includes(detectProjectType(names))
  if (isMarker(listNames(folder))) return true
  for await (const path of paced(walkFiles(folder, MAX_DEPTH, (name) => !isHiddenFolder(name))))
    if (isMarker([basename(path)])) return true
  return false
}

/** A pattern stands for the first entry of the folder itself that fits it, whatever its case. */
function resolveMarkerFile(folder: string, file: string): string | undefined {
  if (!/[*?]/.test(file)) return file ? join(folder, file) : undefined
  if (file.length > MAX_PATTERN_CHARS) return undefined
  const pieces = RegExp.escape(file).replaceAll('\\?', '.').split('\\*')
  // A lookahead is not tried again: the places of many "*" could else be chosen in more ways than anybody waits for.
  const source = pieces.reduce((before, piece, index) =>
    index < pieces.length - 1 ? `${before}(?=(.*?${piece}))\\${index}` : `${before}.*${piece}`,
  )
  const pattern = new RegExp(`^${source}$`, 'i')
  const name = listNames(folder).find((entry) => pattern.test(entry))
  return name && join(folder, name)
}
