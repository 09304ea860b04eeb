/** `project.yaml`: the board and the port that a project opens with. */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import { bytesOf, textWithin } from '@larkspan/system/lookAround.ts'
import { validateWithin } from '@larkspan/system/pathGuard.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { say } from '../../base/say.ts'
import { refuseInMissingProject } from './fileContent.ts'

const fileIn = (folder: string) => join(folder, 'project.yaml')
/** The Arduino CLI's own note, which is only read. */
const CLI_BOARD = /^default_fqbn:[ \t]*["']?([\w.:=,-]+)/m
const lineOf = (key: string) => new RegExp(`^([ \\t]*${key}:)(.*)`, 'm')

export function readBoardDefaults(
  folder: string,
): Pick<ProjectInfo, 'defaultFqbn' | 'defaultPort' | 'defaultProfile'> {
  const yaml = textWithin(folder, fileIn(folder)) ?? ''
  const read = (key: string) => lineOf(key).exec(yaml)?.[2]?.trim() || undefined
  return {
    defaultFqbn:
      read('default_fqbn') ?? CLI_BOARD.exec(textWithin(folder, join(folder, 'sketch.yaml')) ?? '')?.[1],
    defaultPort: read('default_port'),
    defaultProfile: read('default_profile'),
  }
}

/** Keeps the file's other lines, and writes nothing when nothing changes. Throws what the guard or the disk says. */
export function writeBoardDefaults(folder: string, fqbn: string, port = ''): void {
  refuseInMissingProject(folder)
  const file = validateWithin(folder, fileIn(folder))
  // Byte for byte: the other lines may be in any encoding.
  const before = existsSync(file) ? bytesOf(file)?.toString('latin1') : ''
  if (before === undefined) throw new Error(say('project.unreadable', { path: file }))
  const after = withValue(withValue(before, 'default_fqbn', fqbn), 'default_port', port)
  if (after !== before) writeStoredFile(file, Buffer.from(after, 'latin1'))
}

/** Keeps what the agent has chosen in the project that it works on. The choice holds for its run also where that fails. */
export function keepAgentsChoice(folder: string, fqbn: string, port?: string): void {
  if (!folder) return
  try {
    writeBoardDefaults(folder, fqbn, port)
  } catch (error) {
    console.warn(`[Project] ${folder} cannot keep its board:`, errorText(error))
  }
}

function withValue(yaml: string, key: string, given: string): string {
  const value = given.replace(/[\r\n].*/s, '')
  const line = lineOf(key).exec(yaml)
  if (!value || line?.[2]?.trim() === value) return yaml
  if (line) return yaml.replace(lineOf(key), (_, start) => `${start} ${value}`)
  const lineEnd = yaml.includes('\r\n') ? '\r\n' : '\n'
  return `${yaml}${/[^\n]$/.test(yaml) ? lineEnd : ''}${key}: ${value}${lineEnd}`
}
