/** `search_files`: the lines of the workspace that hold a text or match an expression, newest files first. */
import { readFileSync } from 'node:fs'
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
import { LineMatcher } from './LineMatcher.ts'
import { paced } from './paced.ts'
import { labelOf, walkWorkspace } from './walkWorkspace.ts'

const MAX_FILE_BYTES = 200 * 1024
const SHOWN_CHARS = 200
/** Starting the matcher's watchdog costs as much as matching a few thousand lines. */
const BATCH_LINES = 10_000
/** A pattern that fits every line of a large workspace would fill the memory, and help nobody. */
const MAX_SAVED_ENTRIES = 20_000

interface SearchedFile {
  label: string
  changedAt: number
  lines: string[]
}

interface Hit {
  file: SearchedFile
  index: number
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
    const hits = await findHits(pattern, run.resolvePath(textArg(args.subpath)), run)
    if (hits.length === 0) return `No matches found for "${pattern}".`

    const contextLines = boundedArg(args.contextLines, 0, 0, 5)
    const offset = boundedArg(args.offset, 0, 0, Infinity)
    const end = offset + (boundedArg(args.limit, 0, 0, 500) || 100)
    const page = hits.slice(offset, end).map((hit) => describe(hit, contextLines))
    if (end < hits.length) {
      const saved = await saveAll(hits, contextLines, run.signal)
      const advice = saved ? `，${saved}，可用 read_file 读取全量或继续` : '。继续搜索可用'
      page.push(`... (共 ${hits.length} 条匹配，已显示 ${end}${advice} offset=${end})`)
    }
    return page.join('\n')
  },
}

async function findHits(pattern: string, start: string, run: ToolRun): Promise<Hit[]> {
  const matcher = new LineMatcher(pattern, run.signal)
  const found: { file: SearchedFile; indexes: Set<number> }[] = []
  let [batch, batchLines] = [[] as SearchedFile[], 0]
  const matchBatch = async () => {
    const matches = await matcher.match(batch.map(({ lines }) => lines))
    found.push(
      ...batch.map((file, at) => ({ file, indexes: matches[at]! })).filter(({ indexes }) => indexes.size > 0),
    )
    batch = []
    batchLines = 0
  }

  const files = isFile(start)
    ? [{ path: start, label: labelOf(start, run) || basename(start) }]
    : walkWorkspace(start, run)
  for await (const { path, label } of files) {
    const { text, changedAt } = readSource(path) ?? {}
    if (!text || !matcher.mayMatch(text)) continue
    const lines = text.split(text.includes('\r') ? /\r?\n/ : '\n')
    batch.push({ label, changedAt: changedAt ?? 0, lines })
    batchLines += lines.length
    if (batchLines >= BATCH_LINES) await matchBatch()
  }
  await matchBatch()

  const hits: Hit[] = []
  found.sort((one, other) => other.file.changedAt - one.file.changedAt)
  for (const { file, indexes } of found) for (const index of indexes) hits.push({ file, index })
  return hits
}

/** Nothing for a large, binary or unreadable file. */
function readSource(path: string): { text: string; changedAt: number } | undefined {
  const stat = statOf(path)
  if (!stat || stat.size > MAX_FILE_BYTES) return undefined
  try {
    const utf8 = readFileSync(path, 'utf8')
    if (utf8.includes('\0')) return undefined
    const isPlain = !utf8.includes('\uFFFD') && !utf8.startsWith('\uFEFF')
    return { text: isPlain ? utf8 : decodeText(readFileSync(path)).text, changedAt: stat.mtimeMs }
  } catch {
    return undefined
  }
}

function describe({ file: { label, lines }, index }: Hit, contextLines: number): string {
  if (contextLines === 0) return `${label}:${index + 1}: ${cutText(lines[index]!.trim(), SHOWN_CHARS)}`
  const first = Math.max(0, index - contextLines)
  return lines
    .slice(first, index + contextLines + 1)
    .map(
      (line, at) =>
        `${first + at === index ? '>' : ' '} ${label}:${first + at + 1}: ${cutText(line, SHOWN_CHARS).trimEnd()}`,
    )
    .join('\n')
}

/** Says where the list lies; nothing when it could not be saved. */
async function saveAll(hits: Hit[], contextLines: number, signal: AbortSignal): Promise<string> {
  const kept = hits.slice(0, MAX_SAVED_ENTRIES / (2 * contextLines + 1))
  const entries = await Array.fromAsync(paced(kept, signal), (hit) => describe(hit, contextLines))
  const path = writeToolOutput('search_files', entries.join('\n'))
  return path && `${entries.length === hits.length ? '完整列表' : `前 ${entries.length} 条`}已保存至 ${path}`
}
