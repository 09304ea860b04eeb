/** The tools that ask the editor's own language server. Without one they point the model to the plain tools. */
import { type FailedCall, toolError } from '@larkspan/core/agent/toolError.ts'
import { type Fields, fieldsOf, listOf } from '@larkspan/core/json/jsonFields.ts'
import type { RpcMessage } from '@larkspan/core/types/lsp.ts'
import { isFile } from '@larkspan/system/lookAround.ts'
import type { AgentTool } from '../../../base/tools/AgentTool.ts'
import { schema } from '../../../base/tools/schema.ts'
import type { ToolRun } from '../../../base/tools/ToolRun.ts'
import { invalidArgsError, requiredArg, trimmedArg } from '../../../base/tools/toolArgs.ts'
import type { ToolArgs } from '../../../base/tools/toolContext.ts'
import { languageServer } from '../../../toolchain/lsp/LanguageServerBridge.ts'
import { pathToUri } from '../../../toolchain/lsp/uris.ts'
import { suggestPath } from '../files/suggestPath.ts'
import { describeDiagnostic, describeLocation, hoverText, kindName, outlineOf } from './lspAnswers.ts'

const MAX_DIAGNOSTICS = 50
const MAX_WORKSPACE_SYMBOLS = 10
const DEFINITION_KINDS =
  /^(?:Package|Class|Method|Property|Field|Enum|Function|Variable|Constant|EnumMember|Struct)$/
const notReady = (advice: string) => toolError(`LSP 代码智能尚未就绪（未找到 clangd 或未初始化）。${advice}`)
const NOT_READY_FOR_FILE = notReady('请改用 search_files 或 read_file 定位符号。')

const file_path = schema.string('Relative to the workspace, with forward slashes.')

export const languageTools: AgentTool[] = [
  positionTool('definition', {
    description:
      'Read-only, safe. Find where the symbol at a 1-based line and character is defined, through the language server. When no server is available, fall back to search_files.',
    word: (answer, place) => listLocations(answer, `未找到该符号的定义（位置 ${place}）。`),
  }),
  positionTool('references', {
    description:
      'Read-only, safe. List all references to the symbol at a 1-based line and character, as file:line.',
    params: { context: { includeDeclaration: true } },
    word: (answer, place) => listLocations(answer, `未找到引用（位置 ${place}）。`),
  }),
  {
    name: 'lsp_symbols',
    description: 'Read-only, safe. Outline the top-level symbols of a file, with their line numbers.',
    parameters: schema.object({ file_path }, ['file_path']),
    async run(args, run) {
      if (!languageServer.isReady()) return NOT_READY_FOR_FILE
      const path = existingFile(args, run)
      const answer = await askAbout(path, 'documentSymbol')
      if (!answer) return toolError('LSP 查询无结果（文件可能未解析）。可改用 read_file 查看文件结构。')
      const outline = listOf(answer.result).flatMap((symbol) => outlineOf(symbol))
      return outline.join('\n') || `文件 ${path} 未解析出顶层符号（可能为空文件或语法错误）。`
    },
  },
  positionTool('hover', {
    description:
      'Read-only, safe. Show the type signature and the documentation of the symbol at a 1-based line and character.',
    word(answer) {
      if (!answer?.result) return '该位置无 hover 信息（可能不是符号/未解析）。可改用 read_file 查看上下文。'
      return hoverText(fieldsOf(answer.result).contents) || '该位置无 hover 信息。'
    },
  }),
  {
    name: 'read_diagnostics',
    description:
      "Read-only, safe. Read the language server's latest errors and warnings for a file, with line and column. Empty when there are none, or no server.",
    parameters: schema.object({ file_path }, ['file_path']),
    run(args, run) {
      const diagnostics = languageServer.getDiagnostics(pathToUri(existingFile(args, run)))
      return (
        diagnostics.slice(0, MAX_DIAGNOSTICS).map(describeDiagnostic).join('\n') || '(该文件无当前 LSP 诊断)'
      )
    },
  },
  {
    name: 'lsp_workspace_symbols',
    description: 'Find symbols by name through the language server.',
    parameters: schema.object({ query: schema.string('A part of the name.') }, ['query']),
    isOffered: () => false,
    run: findWorkspaceSymbols,
  },
]

interface PositionRequest {
  description: string
  params?: Fields
  /** `place` is the position as the model gave it. */
  word(answer: RpcMessage | null, place: string): string | FailedCall
}

function positionTool(
  request: 'definition' | 'references' | 'hover',
  { description, params, word }: PositionRequest,
): AgentTool {
  const name = `lsp_${request}` as const
  return {
    name,
    description,
    parameters: schema.object(
      {
        file_path,
        line: schema.integer('The 1-based line.'),
        character: schema.integer('The 1-based column.'),
      },
      ['file_path', 'line', 'character'],
    ),
    async run(args, run) {
      if (!languageServer.isReady()) return NOT_READY_FOR_FILE
      const path = existingFile(args, run)
      const [line, character] = [Number(args.line), Number(args.character)]
      if (![line, character].every((number) => Number.isInteger(number) && number >= 1)) {
        const hint = '先用 read_file 或 lsp_symbols 找到符号位置，再提供其行列。'
        return invalidArgsError(name, 'line/character 必须是正整数（1-based，符号所在行列）', hint)
      }
      const position = { line: line - 1, character: character - 1 }
      return word(await askAbout(path, request, { ...params, position }), `${line}:${character}`)
    },
  }
}

function listLocations(answer: RpcMessage | null, noneFound: string): string | FailedCall {
  if (!answer) return toolError('LSP 查询无结果（符号可能未解析）。可改用 search_files 查找。')
  const lines = [answer.result ?? []].flat().map(describeLocation)
  return lines.join('\n') || `${noneFound}可能符号名/位置有误，用 read_file 或 lsp_symbols 确认。`
}

async function findWorkspaceSymbols(args: ToolArgs): Promise<string | FailedCall> {
  const query = requiredArg(
    'lsp_workspace_symbols',
    args,
    'query',
    '提供要查找的符号名子串，如 "servo" 或 "setup"。',
  )
  if (!languageServer.isReady()) return notReady('请改用 search_files 查找符号。')
  const answer = await languageServer.query('workspace/symbol', { query })
  if (!answer) return toolError('LSP 全仓符号查询无结果（索引可能未就绪）。可改用 search_files 查找。')
  const lines = listOf(answer.result)
    .map(fieldsOf)
    .filter(({ kind }) => DEFINITION_KINDS.test(kindName(kind)))
    .map(({ name, kind, location }) => `${name} [${kindName(kind)}] ${describeLocation(location)}`)
  if (lines.length === 0) return `未找到匹配 "${query}" 的符号。可改用 search_files 搜索文本。`
  const more = `\n... (共 ${lines.length} 个匹配，已显示前 ${MAX_WORKSPACE_SYMBOLS}。可细化 query)`
  return lines.slice(0, MAX_WORKSPACE_SYMBOLS).join('\n') + (lines.length > MAX_WORKSPACE_SYMBOLS ? more : '')
}

/** A refusal of the server's is no answer: read as "nothing found", it would mislead. */
async function askAbout(path: string, request: string, params?: Fields): Promise<RpcMessage | null> {
  const textDocument = { uri: pathToUri(path) }
  const answer = await languageServer.query(`textDocument/${request}`, { ...params, textDocument }, path)
  return answer?.error ? null : answer
}

function existingFile(args: ToolArgs, run: ToolRun): string {
  const written = trimmedArg(args.file_path)
  const path = run.resolvePath(written)
  if (!isFile(path)) {
    const advice = `提示：用 list_files 确认真实路径后重试。${suggestPath(written, run)}`
    throw new Error(`文件未找到: ${path}\n${advice}`)
  }
  return path
}
