/** `.pelorand.json`: the type and the toolchain that were chosen for a project. */

import { join } from 'node:path'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { parseJson } from '@larkspan/core/json/jsonFields.ts'
import type { ProjectDescriptor } from '@larkspan/core/types/project.ts'
import { textWithin } from '@larkspan/system/lookAround.ts'
import { validateWithin } from '@larkspan/system/pathGuard.ts'
import { writeStoredJson } from '@larkspan/system/writeStoredFile.ts'

export const descriptorPath = (folder: string): string => join(folder, '.pelorand.json')

/** Nothing when the file is missing or damaged; a field that is no text is left out. */
export function readDescriptor(folder: string): ProjectDescriptor | undefined {
  const stored = parseJson(textWithin(folder, descriptorPath(folder)) ?? '')
  if (!isRecord(stored)) return undefined
  const texts = Object.entries(stored).filter(([, value]) => typeof value === 'string')
  return { ...Object.fromEntries(texts), version: 1 }
}

export function writePelorandDescriptor(folder: string, projectType: string, toolchain: string): void {
  const framework = projectType === 'firmware' ? 'platformio' : undefined
  writeStoredJson(validateWithin(folder, descriptorPath(folder)), {
    version: 1,
    projectType,
    framework,
    toolchain,
  })
}
