/** Listing and changing skills. They have no state but their files, which are read afresh each time. */
import { randomBytes } from 'node:crypto'
import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { errorText, type Result } from '@larkspan/core/result.ts'
import type { PluginManifest } from '@larkspan/core/types/plugin.ts'
import type { SkillEntry, SkillFields } from '@larkspan/core/types/skills.ts'
import { isFile, textOf } from '@larkspan/system/lookAround.ts'
import { movePath } from '@larkspan/system/movePath.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { say } from '../../base/say.ts'
import { getExtra, setExtra } from '../../base/settings/store.ts'
import {
  DISABLED_MARKER,
  SKILL_FILE,
  scanSkillDir,
  sharedSkillDirs,
  skillsRoot,
  writeSkillText,
} from './skillFiles.ts'

const SHARED = 'shared:'

const refuse = (...message: Parameters<typeof say>): Result => ({ ok: false, error: say(...message) })

/** The user's own, then the shared ones. */
export function listUserSkills(): SkillEntry[] {
  const shared = sharedSkillDirs()
    .flatMap(scanSkillDir)
    .filter(({ id }, index, all) => all.findIndex((first) => first.id === id) === index)
    .map((skill) => ({ ...skill, id: SHARED + skill.id, readOnly: true as const }))
  return [...scanSkillDir(skillsRoot()), ...shared]
}

/** Those of the plugins, then `listUserSkills()`. */
export function getAllSkills(manifests: readonly PluginManifest[]): SkillEntry[] {
  const ofPlugins = manifests.flatMap(({ id, skills = [] }) =>
    skills.map(
      ({ name, description = '', prompt = '' }): SkillEntry => ({
        id: `${id}:${name}`,
        name,
        description,
        prompt,
        enabled: true,
        source: 'plugin',
      }),
    ),
  )
  return [...ofPlugins, ...listUserSkills()]
}

/**
 * Writes a new skill, or anew the one of the same name or of `editedId`. A skill that gets another name takes its
 * folder along with all in it; no other skill is ever replaced.
 */
export function addUserSkill(fields: SkillFields, editedId?: string): Result {
  const [name, description, prompt] = [
    oneLine(fields.name),
    oneLine(fields.description),
    fields.prompt.trim(),
  ]
  if (!name) return refuse('skills.noName')
  if (!description || !prompt) return refuse('skills.incomplete')

  const own = scanSkillDir(skillsRoot())
  const old = own.find((skill) => (editedId ? skill.id === editedId : skill.name === name))
  if (editedId && !old) return refuse('skills.badName')
  const id = old?.name === name ? old.id : toKebab(name)
  const other = own.find(
    (skill) => skill !== old && (skill.id === id || (id !== old?.id && skill.name === name)),
  )
  if (other) return refuse('skills.taken', { name: other.name })

  const folder = join(skillsRoot(), id)
  // A file that is not listed, for a slip in its head, is somebody's text all the same.
  if (id !== old?.id && isFile(join(folder, SKILL_FILE))) return refuse('skills.taken', { name: id })
  try {
    if (old && id !== old.id) {
      movePath(join(skillsRoot(), old.id), folder)
      rmSync(join(folder, DISABLED_MARKER), { force: true })
    }
    const file = join(folder, SKILL_FILE)
    writeStoredFile(file, writeSkillText({ name, description, prompt }, textOf(file)))
    return { ok: true }
  } catch (error) {
    return refuse('skills.writeFailed', { error: errorText(error) })
  }
}

/** Removes the folder of that name with all in it. */
export function removeUserSkill(name: string): Result {
  const id = name.trim()
  if (id.startsWith(SHARED)) return refuse('skills.shared')
  if (!isFolderName(id)) return refuse('skills.badName')
  try {
    rmSync(join(skillsRoot(), id), { recursive: true, force: true })
    return { ok: true }
  } catch (error) {
    return refuse('skills.removeFailed', { error: errorText(error) })
  }
}

export function toggleUserSkill(id: string, enabled: boolean): Result {
  const folder = resolveSkillDir(id)
  if (!folder) return refuse('skills.badName')
  try {
    if (enabled) rmSync(join(folder, DISABLED_MARKER), { force: true })
    else writeStoredFile(join(folder, DISABLED_MARKER), '')
    return { ok: true }
  } catch (error) {
    return refuse('skills.writeFailed', { error: errorText(error) })
  }
}

/** Earlier versions kept skills in the settings. What cannot be written into a folder stays there. */
export function migrateConfigSkills(): void {
  const entries = getExtra('skills')
  if (entries.length === 0) return
  const unwritten = entries.filter(isRecord).filter(({ id, name, description = '', prompt = '' }) => {
    if (!String(id).startsWith('skill_') || !name) return false
    return !addUserSkill({ name: String(name), description: String(description), prompt: String(prompt) }).ok
  })
  if (unwritten.length < entries.length) setExtra('skills', unwritten)
}

function resolveSkillDir(id: string): string | undefined {
  const [name, roots] = id.startsWith(SHARED)
    ? [id.slice(SHARED.length), sharedSkillDirs()]
    : [id, [skillsRoot()]]
  if (!isFolderName(name)) return undefined
  return roots.map((root) => join(root, name)).find((folder) => existsSync(join(folder, SKILL_FILE)))
}

function toKebab(name: string): string {
  const words = name.toLowerCase().match(/[a-z0-9]+/g)
  return words?.join('-') ?? `skill_${randomBytes(3).toString('hex')}`
}

const isFolderName = (name: string) => /^[^./\\][^/\\]*$/.test(name)

/** A line break would end the value, and could end the head. */
const oneLine = (text: string) => text.trim().replace(/\s*[\r\n]\s*/g, ' ')
