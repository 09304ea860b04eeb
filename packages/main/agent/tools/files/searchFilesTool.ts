/** `search_files`: the lines of the workspace that hold a text or match an expression, newest files first. */
import { closeSync, openSync, readSync } from 'node:fs'
import { basename } from 'node:path'
import { cutText } from '@larkspan/core/text/cutText.ts'
import { writeToolOutput } from '@larkspan/engine/results/toolOutput.ts'
import { isFile, statOf } from '@larkspan/system/lookAround.ts'
import type { AgentTool } from '../../../base/tools/AgentTool.ts'
import { schema } from '../../../base/tools/schema.ts'
import type { ToolRun } from '../../../base/tools/ToolRun.ts'
import { boundedArg, invalidArgsError } from '../../../base/tools/toolArgs.ts'
import { textArg } from '../../../base/tools/toolContext.ts'
import { decodeText } from '../../../workspace/project/encoding.ts'
import { LineMatcher, type MatchedText } from './LineMatcher.ts'
import { paced } from './paced.ts'
import { labelOf, type WorkspaceFile, walkWorkspace } from './walkWorkspace.ts'

const MAX_FILE_BYTES = 200 * 1024
const SHOWN_CHARS = 200
/** Starting the matcher's watchdog costs as much as matching a few thousand lines. */
const BATCH_CHARS = 500_000
/** A pattern that fits every line of a large workspace would fill the memory, and help nobody. */
const MAX_SAVED_LINES = 10_000

interface FoundFile extends MatchedText {
  label: string
  changedAt: number
}

export const searchFilesTool: AgentTool = {
  name: 'search_files',
  description:
    'Read-only, safe. Search the files of the workspace for a text or a regular expression, ignoring case. Returns path, line number and line text, with context lines if asked, newest files first.',
  parameters: schema.object(
    {
      pattern: schema.string('A text or a regular expression; case does not count.'),
      subpath: schema.string('The folder or file to search, relative to the workspace (default: all of it).'),
      contextLines: schema.integer('Lines to show before and after each match (0 to 5, default 0).'),
      limit: schema.integer('The most matches to return (omitted or 0: 100; hard cap 500).'),
      offset: schema.integer('How many matches to skip, for paging (default 0).'),
    },
    ['pattern'],
  ),
  category: 'query',
  concurrencySafe: true,
  async run(args, run) {
    const pattern = textArg(args.pattern)
    if (!pattern) {
      const hint = '提供要搜索的关键字或正则，如 "pinMode" 或 "digitalWrite\\(13"。'
      return invalidArgsError('search_files', 'pattern 不能为空', hint)
    }
    const found = await findMatches(pattern, run.resolvePath(textArg(args.subpath)), run)
    const total = found.reduce((sum, { indexes }) => sum + indexes.size, 0)
    if (total === 0) return `No matches found for "${pattern}".`

    const contextLines = boundedArg(args.contextLines, 0, 0, 5)
    const offset = boundedArg(args.offset, 0, 0, total)
    const end = offset + (boundedArg(args.limit, 0, 0, 500) || 100)
    const page = [...entriesOf(found, contextLines, offset, end)]
    if (end >= total) return page.join('\n')

    const savedCount = Math.min(total, Math.floor(MAX_SAVED_LINES / (2 * contextLines + 1)))
    const all = await Array.fromAsync(paced(entriesOf(found, contextLines, 0, savedCount), run.signal))
    const path = writeToolOutput('search_files', all.join('\n'))
    const saved = `${all.length === total ? '完整列表' : `前 ${all.length} 条`}已保存至 ${path}`
    const advice = path ? `，${saved}，可用 read_file 读取全量或继续` : '。继续搜索可用'
    return [...page, `... (共 ${total} 条匹配，已显示 ${end}${advice} offset=${end})`].join('\n')
  },
}

async function findMatches(pattern: string, start: string, run: ToolRun): Promise<FoundFile[]> {
  const matcher = new LineMatcher(pattern, run.signal)
  const found: FoundFile[] = []
  for await (const batch of readInBatches(start, run)) {
    const matched = await matcher.match(batch.map(({ text }) => text))
    for (const [at, matches] of matched.entries()) {
      const { path, label } = batch[at]!
      if (matches.indexes.size > 0) found.push({ ...matches, label, changedAt: statOf(path)?.mtimeMs ?? 0 })
    }
  }
  return found.sort((one, other) => other.changedAt - one.changedAt)
}

async function* readInBatches(start: string, run: ToolRun) {
  const files = isFile(start)
    ? [{ path: start, label: labelOf(start, run) || basename(start) }]
    : walkWorkspace(start, run)
  const room = Buffer.allocUnsafe(MAX_FILE_BYTES + 1)
  const batch: (WorkspaceFile & { text: string })[] = []
  let chars = 0
  for await (const { path, label } of files) {
    const text = readSource(path, room)
    if (!text) continue
    batch.push({ path, label, text })
    chars += text.length
    if (chars < BATCH_CHARS) continue
    yield batch.splice(0)
    chars = 0
  }
  yield batch
}

/** Nothing for a large, binary or unreadable file. Reading one byte too many spares asking each file for its size. */
function readSource(path: string, room: Buffer): string | undefined {
  try {
    const file = openSync(path, 'r')
    try {
      const bytes = room.subarray(0, readSync(file, room))
      return bytes.length > MAX_FILE_BYTES || bytes.includes(0) ? undefined : decodeText(bytes).text
    } finally {
      closeSync(file)
    }
  } catch {
    return undefined
  }
}

/** One for each matching line, from the one at `first` to before `end`. */
function* entriesOf(found: FoundFile[], contextLines: number, first: number, end: number): Generator<string> {
  let position = 0
  for (const file of found) {
    for (const index of file.indexes) {
      if (position >= end) return
      if (position++ >= first) yield describe(file, index, contextLines)
    }
  }
}

function describe({ label, lines }: FoundFile, index: number, contextLines: number): string {
  if (contextLines === 0) return `${label}:${index + 1}: ${cutText(lines[index]!.trim(), SHOWN_CHARS)}`
  const first = Math.max(0, index - contextLines)
  const shown = lines
    .slice(first, index + contextLines + 1)
    .map((line) => cutText(line, SHOWN_CHARS).trimEnd())
  return shown
    .map((line, at) => `${first + at === index ? '>' : ' '} ${label}:${first + at + 1}: ${line}`)
    .join('\n')
}
