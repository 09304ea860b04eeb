/** A session's plan as a Markdown file, which the user can read and show in the file manager. */
import { hash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import { MAX_PLAN_TEXT } from '@larkspan/engine/plans/buildPlan.ts'
import { textOf } from '@larkspan/system/lookAround.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { getUserDataPath } from '../../base/folders.ts'

const MAX_NAME_CHARS = 80

/** Whether or not it exists. The digest keeps apart ids that give the same name. */
export function planArtifactPath(sessionId: string): string {
  const name = sessionId.replace(/[^\w-]/g, '_').slice(0, MAX_NAME_CHARS) || 'default'
  return join(getUserDataPath(), 'plans', `${name}-${hash('sha1', sessionId).slice(0, 8)}.md`)
}

/** Gives the path. Throws for a text that is blank or too long, and what the disk says. */
export function writePlanArtifact(sessionId: string, text: string): string {
  if (!text.trim()) throw new Error(agentText('plan.draftEmpty'))
  if (text.length > MAX_PLAN_TEXT) throw new Error(agentText('plan.draftTooLong', { limit: MAX_PLAN_TEXT }))
  const path = planArtifactPath(sessionId)
  writeStoredFile(path, text)
  return path
}

export const readPlanArtifact = (sessionId: string): string | undefined => textOf(planArtifactPath(sessionId))

export const removePlanArtifact = (sessionId: string): void =>
  rmSync(planArtifactPath(sessionId), { force: true })
