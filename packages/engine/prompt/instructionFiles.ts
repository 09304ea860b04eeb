import { dirname, join } from 'node:path'
import { isFolder, listNames } from '@larkspan/system/lookAround.ts'

const FILE_NAMES = ['CLAUDE.md', 'AGENTS.md', '.claude/CLAUDE.md']
const RULES_FOLDER = '.cursor/rules'

/** Whether a path, written with slashes, is such a file or lies in such a folder. */
export function isInstructionFile(path: string): boolean {
  const inSlashes = `/${path}/`.toLowerCase()
  return [...FILE_NAMES, RULES_FOLDER].some((name) => inSlashes.includes(`/${name}/`.toLowerCase()))
}

/** The folders whose notes hold in this one: itself, and all above it. */
export function foldersFrom(folder: string): string[] {
  return dirname(folder) === folder ? [folder] : [folder, ...foldersFrom(dirname(folder))]
}

/** Where a folder's authors may have left notes for agents, from the folder on. */
export function instructionFilesIn(folder: string): string[] {
  const rulesFolder = join(folder, RULES_FOLDER)
  // Asked for every folder above every file that a tool touches; to fail at a missing one would cost ten times more.
  const rules = (isFolder(rulesFolder) ? listNames(rulesFolder) : []).filter((name) => /\.mdc?$/i.test(name))
  return [...FILE_NAMES, ...rules.sort().map((name) => `${RULES_FOLDER}/${name}`)]
}
