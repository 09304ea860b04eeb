/** Where skills lie and what they look like: a folder for each, with a `SKILL.md` and, while it is off, a marker. */
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import type { SkillEntry, SkillFields } from '@larkspan/core/types/skills.ts'
import { listNames, textOf } from '@larkspan/system/lookAround.ts'
import { getUserDataPath } from '../../base/folders.ts'

export const SKILL_FILE = 'SKILL.md'
export const DISABLED_MARKER = '.disabled'

export const skillsRoot = (): string => join(getUserDataPath(), 'skills')

/** The folders that other agent tools read too. Of two skills with one folder name the first counts. */
export function sharedSkillDirs(): string[] {
  const home = process.env.PELORAND_SHARED_SKILL_HOME || homedir()
  return ['.claude', '.agents']
    .map((tool) => resolve(home, tool, 'skills'))
    .filter((folder) => folder !== resolve(skillsRoot()))
}

export function scanSkillDir(folder: string): SkillEntry[] {
  return skillTextsIn(folder).flatMap(({ id, text }) => {
    const fields = parseSkillFile(id, text)
    return fields
      ? [{ id, ...fields, enabled: !existsSync(join(folder, id, DISABLED_MARKER)), source: 'user' as const }]
      : []
  })
}

/** The files that were meant as skills and are none. */
export function listBrokenSkillFiles(): string[] {
  return [skillsRoot(), ...sharedSkillDirs()].flatMap((folder) =>
    skillTextsIn(folder)
      .filter(({ id, text }) => !parseSkillFile(id, text))
      .map(({ id }) => join(folder, id, SKILL_FILE)),
  )
}

/** Lines of the old head other than name and description belong to other tools, and stay. */
export function writeSkillText({ name, description, prompt }: SkillFields, oldText = ''): string {
  const oldHead = splitFile(oldText)?.head.replace(/^(name|description):.*\n([ \t]+.*\n)*/gm, '') ?? ''
  return `---\nname: ${name}\ndescription: ${description}\n${oldHead}---\n\n${prompt}\n`
}

function parseSkillFile(folderName: string, text: string): SkillFields | undefined {
  const file = splitFile(text)
  const field = (key: string) => file?.head.match(new RegExp(`^${key}:(.*)`, 'm'))?.[1]?.trim()
  const description = field('description')
  return file && description
    ? { name: field('name') || folderName, description, prompt: file.body.trim() }
    : undefined
}

function splitFile(text: string): { head: string; body: string } | undefined {
  const [, head, body = ''] =
    text.replaceAll('\r\n', '\n').match(/^\uFEFF?---\n(.*?\n)--- *(?:\n(.*))?$/s) ?? []
  return head === undefined ? undefined : { head, body }
}

function skillTextsIn(folder: string): { id: string; text: string }[] {
  return listNames(folder).flatMap((id) => {
    const text = id.startsWith('.') ? undefined : textOf(join(folder, id, SKILL_FILE))
    return text === undefined ? [] : [{ id, text }]
  })
}
