/** The entry of a searching thread. It answers one request after another; what it throws ends it. */
import { closeSync, openSync, readSync } from 'node:fs'
import { basename } from 'node:path'
import { parentPort } from 'node:worker_threads'
import { cutText } from '@larkspan/core/text/cutText.ts'
import { decodeIfText } from '@larkspan/system/decodeText.ts'
import { isFile, statOf } from '@larkspan/system/lookAround.ts'
import { labelOf, newestFirst, walkWorkspace } from '../walkWorkspace.ts'
import { lineFinder, linesOf } from './lineFinder.ts'
import type { SearchAnswer, SearchRequest } from './protocol.ts'

const MAX_FILE_BYTES = 200 * 1024
const SHOWN_CHARS = 200
/** A pattern that fits every line of a large workspace would fill the disk, and help nobody. */
const MAX_SAVED_LINES = 10_000

/** Reading one byte too many spares asking each file for its size. */
const room = Buffer.allocUnsafe(MAX_FILE_BYTES + 1)

interface FoundFile {
  label: string
  text: string
  indexes: number[]
  changedAt: number
}

parentPort!.on('message', async (request: SearchRequest) => parentPort!.postMessage(await search(request)))

async function search(request: SearchRequest): Promise<SearchAnswer> {
  const { contextLines, offset, end } = request
  const found = await findMatches(request)
  const total = found.reduce((sum, { indexes }) => sum + indexes.length, 0)
  const page = entriesOf(found, contextLines, offset, end)
  if (end >= total) return { total, page }
  const saved = entriesOf(found, contextLines, 0, Math.floor(MAX_SAVED_LINES / (2 * contextLines + 1)))
  return { total, page, saved: { text: saved.join('\n'), count: saved.length } }
}

async function findMatches(request: SearchRequest): Promise<FoundFile[]> {
  const { workspace, start } = request
  const findLines = await lineFinder(request)
  const files = isFile(start)
    ? [{ path: start, label: labelOf(workspace, start) || basename(start) }]
    : walkWorkspace(workspace, start)
  const found: FoundFile[] = []
  for (const file of files) {
    const text = file && readSource(file.path)
    if (!text) continue
    const indexes = findLines(text)
    if (indexes.length > 0)
      found.push({ label: file.label, text, indexes, changedAt: statOf(file.path)?.mtimeMs ?? 0 })
  }
  return newestFirst(found)
}

/** Nothing for a large, binary or unreadable file. */
function readSource(path: string): string | undefined {
  try {
    const file = openSync(path, 'r')
    try {
      const bytes = room.subarray(0, readSync(file, room))
      return bytes.length > MAX_FILE_BYTES ? undefined : decodeIfText(bytes)?.text
    } finally {
      closeSync(file)
    }
  } catch {
    return undefined
  }
}

/** One for each matching line, from the one at `first` to before `end`. */
function entriesOf(found: FoundFile[], contextLines: number, first: number, end: number): string[] {
  let passed = 0
  return found.flatMap(({ label, text, indexes }) => {
    const wanted = indexes.slice(Math.max(0, first - passed), Math.max(0, end - passed))
    passed += indexes.length
    const lines = wanted.length > 0 ? linesOf(text) : []
    return wanted.map((index) => describe(label, lines, index, contextLines))
  })
}

function describe(label: string, lines: string[], index: number, contextLines: number): string {
  if (contextLines === 0) return `${label}:${index + 1}: ${cutText(lines[index]!.trim(), SHOWN_CHARS)}`
  const first = Math.max(0, index - contextLines)
  const shown = lines
    .slice(first, index + contextLines + 1)
    .map((line) => cutText(line, SHOWN_CHARS).trimEnd())
  return shown
    .map((line, at) => `${first + at === index ? '>' : ' '} ${label}:${first + at + 1}: ${line}`)
    .join('\n')
}
