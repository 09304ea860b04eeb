/** `read_file`: numbered lines of a workspace file or of a saved tool output, a page at a time. */
import { extname, isAbsolute } from 'node:path'
import { toolError } from '@larkspan/core/agent/toolError.ts'
import { errorText } from '@larkspan/core/result.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { ToolCallResult } from '@larkspan/core/types/chat.ts'
import { getToolOutputsDir, isManagedOutputPath, saveInFull } from '@larkspan/engine/results/toolOutput.ts'
import { statOf, textOf } from '@larkspan/system/lookAround.ts'
import { validateWithin } from '@larkspan/system/pathGuard.ts'
import type { AgentTool } from '../../../base/tools/AgentTool.ts'
import { schema } from '../../../base/tools/schema.ts'
import type { ToolRun } from '../../../base/tools/ToolRun.ts'
import { boundedArg, trimmedArg } from '../../../base/tools/toolArgs.ts'
import type { ToolArgs } from '../../../base/tools/toolContext.ts'
import { readFile } from '../../../workspace/project/fileContent.ts'
import { instructionsFor } from './instructionsFor.ts'
import { suggestPath } from './suggestPath.ts'

const MAX_CHARS = 24_000
const USUAL_LIMIT = 400
const MAX_BROKEN_CHARACTERS = 2

const NOT_FOUND_HINT =
  '提示：文件未找到。请先用 list_files 查看工作区/项目真实文件结构，再使用「相对工作区的正斜杠路径」重试（文件可能位于工作区子目录，例如 AIHistory/index.html）。'

/** The file's time and size when the run read this very page of it. The next turn's request tells little of that text. */
const readStamps = new WeakMap<ToolRun, Map<string, string>>()

export const readFileTool: AgentTool = {
  name: 'read_file',
  description:
    'Read-only, safe. Read a workspace file to understand it. Each line carries its 1-based number, as in "12→code", which edit_file line ranges and the lsp_* tools take (a copied prefix is stripped from oldText). Page through a large file with offset and limit. Reading an unchanged file again returns a short "unchanged" stub unless force is true. It does not open the project in the editor.',
  parameters: schema.object(
    {
      file_path: schema.string('Relative to the workspace, with forward slashes.'),
      offset: schema.integer('The 1-based first line; give it together with limit.'),
      limit: schema.integer('How many lines to read from offset; about 400 to 800 suit a large file.'),
      force: schema.boolean('Read in full even when the file is unchanged (default false).'),
    },
    ['file_path'],
  ),
  run: (args, run) =>
    read(args, run).catch((error) => ({
      ...toolError(`${errorText(error)}\n${NOT_FOUND_HINT}${suggestPath(trimmedArg(args.file_path), run)}`),
      render: { kind: 'error', message: errorText(error) },
    })),
}

async function read(args: ToolArgs, run: ToolRun): Promise<ToolCallResult> {
  const written = trimmedArg(args.file_path)
  const isSavedOutput = isAbsolute(written) && isManagedOutputPath(written)
  const path = isSavedOutput ? validateWithin(getToolOutputsDir(), written) : run.resolvePath(written)
  const limit = boundedArg(args.limit, 0, 0, Infinity)
  const offset = limit ? boundedArg(args.offset, 1, 1, Infinity) : 1
  const isOffsetUnused = !limit && boundedArg(args.offset, 1, 1, Infinity) > 1
  const advice = isOffsetUnused ? `\n（offset 须与 limit 一起给出才生效，如 ${nextPage(args.offset)}。）` : ''
  // The earlier text is out of sight: it was folded away, or another agent read it.
  const isForced = args.force === true
  const answer = (text: string, lineCount: number, language?: string): ToolCallResult => ({
    text: text + advice + instructionsFor(path, run, isForced),
    render: { kind: 'file', path, lineCount, language },
  })

  const stat = statOf(path)
  const stamps = readStamps.getOrInsertComputed(run, () => new Map())
  const [page, stamp] = [[path, offset, limit].join('\0'), `${stat?.mtimeMs}:${stat?.size}`]
  if (!isForced && stamps.get(page) === stamp) {
    const stub = `（文件 ${written} 自上次读取后未变（${stat?.size} 字节），内容与此前读到的一致。若对话历史已被压缩导致你看不到此前内容，请传 force:true 重读全文。）`
    return answer(stub, -1)
  }

  const text = (isSavedOutput ? readCutOutput(path) : undefined) ?? (await readFile(path))
  const lines = text.split('\n')
  if (offset > lines.length)
    return answer(`（offset ${offset} 超出文件末尾：${written} 共 ${lines.length} 行）`, 0)
  if (!isForced) stamps.set(page, stamp)

  const shown = limit ? lines.slice(offset - 1, offset - 1 + limit) : lines
  return answer(
    limit ? pageOf(shown, offset) : beginningOf(text),
    shown.length,
    extname(path).slice(1) || undefined,
  )
}

/** A running command's output may end inside a character, and is UTF-8 all the same. */
function readCutOutput(path: string): string | undefined {
  const text = textOf(path)
  return text && text.split('\uFFFD').length - 1 <= MAX_BROKEN_CHARACTERS ? text : undefined
}

function pageOf(lines: string[], offset: number): string {
  const page = numberLines(lines, offset)
  if (page.length <= MAX_CHARS) return page
  return `${cutText(page, MAX_CHARS)}\n[... 本页仍超 ${MAX_CHARS} 字符上限，请用更小的 limit 继续（当前 offset=${offset}）]`
}

function beginningOf(text: string): string {
  const lines = cutText(text, MAX_CHARS).split('\n')
  const beginning = numberLines(lines, 1)
  if (text.length <= MAX_CHARS) return beginning
  return `${beginning}\n${saveInFull(text, 'read_file')}\n（继续阅读：${nextPage(lines.length)}）\n`
}

const nextPage = (offset: unknown) => `offset=${offset}, limit=${USUAL_LIMIT}`

const numberLines = (lines: string[], first: number) =>
  lines.map((line, index) => `${first + index}→${line}`).join('\n')
