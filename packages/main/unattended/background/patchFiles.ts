/** The patches of the runs that wait for review, a file for each. */
import { renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { SESSION_ID_RE } from '@larkspan/core/agent/sessionIds.ts'
import { errorText } from '@larkspan/core/result.ts'
import { listNames, textOf } from '@larkspan/system/lookAround.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { getUserDataPath } from '../../base/folders.ts'

const patchFolder = () => join(getUserDataPath(), 'agent-patches')

export const readAgentPatch = (sessionId: string): string | undefined => textOf(agentPatchPath(sessionId))

/** Throws what the disk says. */
export const writeAgentPatch = (sessionId: string, text: string): void =>
  writeStoredFile(agentPatchPath(sessionId), text)

export function removeAgentPatch(sessionId: string): void {
  try {
    rmSync(agentPatchPath(sessionId), { force: true })
  } catch (error) {
    console.warn('[agents] A patch stays until the next start:', errorText(error))
  }
}

export const listPatchedSessions = (): string[] =>
  listNames(patchFolder()).flatMap((name) => name.match(/^(.*)\.json$/)?.[1] ?? [])

/** Keeps them beside a damaged list of runs, out of reach of the sweep at later starts. */
export function setPatchesAside(): void {
  if (listPatchedSessions().length > 0) renameSync(patchFolder(), `${patchFolder()}.corrupt-${Date.now()}`)
}

function agentPatchPath(sessionId: string): string {
  if (!SESSION_ID_RE.test(sessionId)) throw new Error('Invalid sessionId')
  return join(patchFolder(), `${sessionId}.json`)
}
