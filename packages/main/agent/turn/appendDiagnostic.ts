/** The diagnostic logs: files of JSON lines for a developer to read afterwards. None holds a key. */
import { appendFileSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { statOf } from '@larkspan/system/lookAround.ts'
import { getUserDataPath } from '../../base/folders.ts'

/** A file that has grown beyond this begins anew. */
const MAX_BYTES = 512 * 1024

type LogName = 'slow-turns' | 'agent-injections' | 'cache-audit' | 'compaction-audit'

export function appendDiagnostic(name: LogName, record: object): void {
  const folder = join(getUserDataPath(), 'logs')
  const file = join(folder, `${name}.jsonl`)
  const write = (statOf(file)?.size ?? 0) > MAX_BYTES ? writeFileSync : appendFileSync
  try {
    mkdirSync(folder, { recursive: true })
    write(file, `${JSON.stringify(record)}\n`)
  } catch {
    // A line that is lost is no reason to trouble the turn.
  }
}
