/** Where the turns of all sessions are saved. Without a path nothing is. */
import { basename, join } from 'node:path'
import { SESSION_ID_RE } from '@larkspan/core/agent/sessionIds.ts'
import { errorText } from '@larkspan/core/result.ts'
import { jsonOf, listNames } from '@larkspan/system/lookAround.ts'
import type { TurnBatch } from './FileChange.ts'
import {
  goneFileOf,
  readGoneFile,
  readTurns,
  type StoredTurns,
  writeGoneFile,
  writeTurnsFile,
} from './turnsFile.ts'

export class TurnsFolder {
  path = ''
  /** What the disk has of the list `gone`, by session. */
  readonly #savedGone = new Map<string, TurnBatch[]>()

  sessionIds(): string[] {
    return this.path ? listNames(this.path).map((name) => basename(name, '.json')) : []
  }

  documentOf(sessionId: string): unknown {
    return jsonOf(this.#fileOf(sessionId), Infinity)
  }

  /** All that is saved of a session whose turns file holds this document. */
  read(sessionId: string, document: unknown): StoredTurns {
    this.#savedGone.delete(sessionId)
    const turns = readTurns(document, sessionId)
    if (!this.path) return turns
    // Earlier versions kept `gone` in the same file.
    const apart = readGoneFile(goneFileOf(this.#fileOf(sessionId)), sessionId)
    return { ...turns, gone: [...turns.gone, ...apart] }
  }

  write(sessionId: string, { gone, ...turns }: StoredTurns): void {
    if (!this.path || !SESSION_ID_RE.test(sessionId)) return
    const file = this.#fileOf(sessionId)
    try {
      writeTurnsFile(file, turns)
      writeGoneFile(goneFileOf(file), gone, this.#savedGone.get(sessionId) ?? [])
      this.#savedGone.set(sessionId, gone)
    } catch (error) {
      console.warn('[FileChangeTracker] persistSession 失败:', errorText(error))
    }
  }

  #fileOf(sessionId: string): string {
    return join(this.path, `${sessionId}.json`)
  }
}
