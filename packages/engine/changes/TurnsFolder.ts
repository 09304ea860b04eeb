/** Where the turns of all sessions are saved. Without a path nothing is. */
import { basename, join, resolve } from 'node:path'
import { SESSION_ID_RE } from '@larkspan/core/agent/sessionIds.ts'
import { parseJson } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'
import { jsonOf, listNames, textOf } from '@larkspan/system/lookAround.ts'
import type { TurnBatch } from './FileChange.ts'
import {
  goneFileOf,
  readGoneFile,
  readTurns,
  type StoredTurns,
  writeGoneFile,
  writeTurnsFile,
} from './turnsFile.ts'

/** Within a text that is stored as JSON, its quotes would be escaped. */
const PATH_FIELD = /"path":\s*("(?:[^"\\]|\\.)*")/g

export class TurnsFolder {
  path = ''
  /** What the disk has of the list `gone`, by session. */
  readonly #savedGone = new Map<string, TurnBatch[]>()

  sessionIds(): string[] {
    return this.path ? listNames(this.path).map((name) => basename(name, '.json')) : []
  }

  /** Whether a turn of the session has changed one of these files. */
  hasChanged(sessionId: string, paths: readonly string[]): boolean {
    const wanted = new Set(paths.map((path) => resolve(path)))
    return this.#changedFilesOf(sessionId).some((path) => wanted.has(path))
  }

  documentOf(sessionId: string): unknown {
    return jsonOf(this.#fileOf(sessionId), Infinity)
  }

  /** All that is saved of a session whose turns file holds this document. */
  read(sessionId: string, document: unknown): StoredTurns {
    this.#savedGone.delete(sessionId)
    const turns = readTurns(document, sessionId)
    if (!this.path) return turns
    return { ...turns, gone: readGoneFile(goneFileOf(this.#fileOf(sessionId)), sessionId) }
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

  /** Without the contents, which make nearly all of a turns file. */
  #changedFilesOf(sessionId: string) {
    const text = textOf(this.#fileOf(sessionId), Infinity) ?? ''
    return [...text.matchAll(PATH_FIELD)].map(([, path]) => resolve(String(parseJson(path!))))
  }

  #fileOf(sessionId: string): string {
    return join(this.path, `${sessionId}.json`)
  }
}
