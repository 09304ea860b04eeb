/** The records of all background runs and today's credits, in `agents.json`. Every change is written at once. */
import { existsSync, readFileSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { SESSION_ID_RE } from '@larkspan/core/agent/sessionIds.ts'
import { type Fields, fieldsOf, firstText, listOf } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'
import {
  AGENT_RUN_STATES,
  type AgentRunRecord,
  isActive,
  isFinished,
} from '@larkspan/core/unattended/agentRun.ts'
import { localDateKey } from '@larkspan/core/unattended/localDateKey.ts'
import { writeStoredJson } from '@larkspan/system/writeStoredFile.ts'

const MAX_ROWS = 200
const MAX_ARCHIVED = 50
const MAX_AGE_MS = 30 * 86_400_000
const TEXT_FIELDS = ['title', 'prompt', 'projectPath', 'workspacePath', 'lastOutput', 'error']

export const addCredits = (sum: number, more: number): number => Math.round((sum + more) * 1000) / 1000

export class AgentRunStore {
  readonly #file: string
  readonly #runs = new Map<string, AgentRunRecord>()
  #daily = { date: '', used: 0 }
  /** False while a damaged file is in the way: it may hold the only trace of a pending review. */
  #mayWrite = true
  /** The file could not be read, so there may be runs that the store does not know. */
  hasLostRuns = false

  constructor(folder: string) {
    this.#file = join(folder, 'agents.json')
    try {
      if (existsSync(this.#file)) this.#load(fieldsOf(JSON.parse(readFileSync(this.#file, 'utf8'))))
    } catch (error) {
      console.warn('[agents] 运行记录读取失败，已留档并空启动:', errorText(error))
      this.#setAside()
    }
  }

  /** Archived ones too; the last changed first. */
  list(): AgentRunRecord[] {
    return [...this.#runs.values()].sort((one, other) => other.updatedAt - one.updatedAt)
  }

  get(sessionId: string): AgentRunRecord | undefined {
    return this.#runs.get(sessionId)
  }

  upsert(record: AgentRunRecord): void {
    this.#runs.set(record.sessionId, record)
    this.#persist()
  }

  remove(sessionId: string): void {
    if (this.#runs.delete(sessionId)) this.#persist()
  }

  todayCredits(now = Date.now()): number {
    return this.#daily.date === localDateKey(now) ? this.#daily.used : 0
  }

  /** Answers today's total. */
  addDailyCredits(credits: number, now = Date.now()): number {
    this.#daily = { date: localDateKey(now), used: addCredits(this.todayCredits(now), credits) }
    this.#persist()
    return this.#daily.used
  }

  /** Forgets finished runs: the old ones, then the oldest archived, then the oldest, until few enough are left. */
  prune(now = Date.now()): void {
    const sizeBefore = this.#runs.size
    const recent = this.list().filter((run) => isFinished(run) && run.updatedAt >= now - MAX_AGE_MS)
    const room = MAX_ROWS - this.list().filter((run) => !isFinished(run)).length
    const archived = recent.filter((run) => run.archived).slice(0, MAX_ARCHIVED)
    const kept = new Set([...recent.filter((run) => !run.archived), ...archived].slice(0, Math.max(0, room)))
    for (const run of this.list()) if (isFinished(run) && !kept.has(run)) this.#runs.delete(run.sessionId)
    if (this.#runs.size < sizeBefore) this.#persist()
  }

  markInterruptedOnStartup(now = Date.now()): void {
    const active = this.list().filter(isActive)
    for (const run of active)
      Object.assign(run, { state: 'interrupted', pending: null, endedAt: now, updatedAt: now })
    if (active.length > 0) this.#persist()
  }

  #load({ runs, daily }: Fields): void {
    if (!Array.isArray(runs)) throw new Error('agents.json holds no list of runs')
    for (const run of listOf(runs).map(fieldsOf)) {
      if (typeof run.id !== 'string' || !SESSION_ID_RE.test(firstText(run.sessionId))) continue
      for (const name of TEXT_FIELDS) run[name] = firstText(run[name])
      run.updatedAt = Number(run.updatedAt) || 0
      run.state = AGENT_RUN_STATES.find((state) => state === run.state) ?? 'interrupted'
      this.#runs.set(firstText(run.sessionId), run as unknown as AgentRunRecord)
    }
    const { date, used } = fieldsOf(daily)
    if (typeof date === 'string' && Number.isFinite(Number(used)))
      this.#daily = { date, used: Math.max(0, Number(used)) }
  }

  #setAside(): void {
    this.hasLostRuns = true
    try {
      renameSync(this.#file, `${this.#file}.corrupt-${Date.now()}`)
    } catch (error) {
      console.warn('[agents] The damaged file stays, and runs are kept in memory only:', errorText(error))
      this.#mayWrite = false
    }
  }

  #persist(): void {
    try {
      if (this.#mayWrite)
        writeStoredJson(this.#file, { version: 1, runs: [...this.#runs.values()], daily: this.#daily })
    } catch (error) {
      console.warn('[agents] 运行记录写入失败:', errorText(error))
    }
  }
}
