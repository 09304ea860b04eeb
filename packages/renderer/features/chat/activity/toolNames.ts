/** How a tool call is called in the chat: by what it does and to what, else by its tool. */
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { firstText } from '@larkspan/core/json/jsonFields.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import { VERIFIER_STEP_TOOL } from '@larkspan/core/types/chat.ts'
import type { Translate } from '../../../base/i18n/text.ts'
import { baseName } from '../../editor/paths.ts'
import { pluginToolLabel } from '../../plugins/pluginContributionStore.ts'

export type ToolArgs = Record<string, unknown> | undefined

const MAX_ARGUMENT_CHARS = 40

const TOOL_LABELS = new Map<string, AppTextKey>([
  ['list_files', 'ai.tool.listFiles'],
  ['read_file', 'ai.tool.readFile'],
  ['write_file', 'ai.tool.writeFile'],
  ['create_sketch', 'ai.tool.createProject'],
  ['create_project', 'ai.tool.createProject'],
  ['open_sketch', 'ai.tool.openProject'],
  ['open_project', 'ai.tool.openProject'],
  ['add_file', 'ai.tool.addFile'],
  ['delete_file', 'ai.tool.deleteFile'],
  ['search_files', 'ai.tool.searchFiles'],
  ['compile', 'ai.tool.compile'],
  ['upload', 'ai.tool.upload'],
  ['get_board_info', 'ai.tool.boardInfo'],
  ['install_library', 'ai.tool.installLibrary'],
  ['list_installed_libraries', 'ai.tool.installedLibraries'],
  ['search_libraries', 'ai.tool.searchLibraries'],
  ['list_ports', 'ai.tool.listPorts'],
  ['list_platforms', 'ai.tool.listPlatforms'],
  ['edit_file', 'ai.tool.editFile'],
  ['serial_log_open', 'ai.tool.serialLogOpen'],
  ['serial_log', 'ai.tool.serialLog'],
  ['serial_grep', 'ai.tool.serialGrep'],
  ['serial_send', 'ai.tool.serialSend'],
  ['serial_log_close', 'ai.tool.serialLogClose'],
  ['analyze_crash', 'ai.tool.crashAnalyze'],
  ['task', 'ai.tool.task'],
  ['lsp_definition', 'ai.tool.definition'],
  ['lsp_references', 'ai.tool.references'],
  ['lsp_symbols', 'ai.tool.symbols'],
  ['lsp_workspace_symbols', 'ai.tool.workspaceSymbols'],
  ['lsp_hover', 'ai.tool.hover'],
  ['find_files', 'ai.tool.findFiles'],
  ['tool_search', 'ai.tool.findTools'],
  ['run_test', 'ai.tool.runTest'],
  ['ask_user', 'ai.tool.askUser'],
  ['web_search', 'ai.tool.webSearch'],
  ['web_fetch', 'ai.tool.webFetch'],
  ['skill_list', 'ai.tool.skillList'],
  ['skill', 'ai.tool.skillLoad'],
  ['skill_add', 'ai.tool.skillAdd'],
  ['skill_remove', 'ai.tool.skillRemove'],
  ['skill_toggle', 'ai.tool.skillToggle'],
  ['propose_criteria', 'ai.tool.proposeCriteria'],
  ['propose_shape', 'ai.tool.proposeShape'],
  ['propose_bom', 'ai.tool.proposeBom'],
  ['record_evidence', 'ai.tool.recordEvidence'],
  ['build_package', 'ai.tool.buildPackage'],
  [VERIFIER_STEP_TOOL, 'ai.tool.verifier'],
])

/** The text, and what fills its placeholder. */
const TITLES = new Map<string, [key: AppTextKey, placeholder: string, subjectOf: (args: ToolArgs) => string]>(
  [
    ['read_file', ['ai.title.read', 'file', fileNameOf]],
    ['write_file', ['ai.title.write', 'file', fileNameOf]],
    ['edit_file', ['ai.title.edit', 'file', fileNameOf]],
    ['delete_file', ['ai.title.delete', 'file', fileNameOf]],
    ['add_file', ['ai.title.add', 'file', whole('file_name', 'file_path')]],
    ['search_files', ['ai.title.search', 'q', beginningOf('pattern')]],
    ['find_files', ['ai.title.find', 'q', beginningOf('pattern')]],
    ['compile', ['ai.title.compile', 'name', sketchOf]],
    ['upload', ['ai.title.upload', 'name', sketchOf]],
    ['list_files', ['ai.title.listFiles', 'path', whole('subpath')]],
    ['install_library', ['ai.title.installLibrary', 'name', whole('name')]],
    ['open_sketch', ['ai.title.openProject', 'name', whole('name')]],
    ['open_project', ['ai.title.openProject', 'name', whole('name')]],
    ['create_sketch', ['ai.title.createProject', 'name', whole('sketch_name', 'name')]],
    ['create_project', ['ai.title.createProject', 'name', whole('sketch_name', 'name')]],
    ['select_board', ['ai.title.selectBoard', 'name', whole('name', 'query')]],
    ['select_port', ['ai.title.selectPort', 'port', whole('port', 'query')]],
    ['terminal', ['ai.title.terminal', 'cmd', beginningOf('command')]],
    ['task', ['ai.title.task', 'desc', beginningOf('description')]],
    ['run_test', ['ai.title.runTest', 'cmd', beginningOf('command')]],
    ['web_search', ['ai.title.webSearch', 'q', beginningOf('query')]],
    ['web_fetch', ['ai.title.webFetch', 'url', beginningOf('url')]],
    ['lsp_definition', ['ai.title.definition', 'file', placeOf]],
    ['lsp_references', ['ai.title.references', 'file', placeOf]],
    ['lsp_symbols', ['ai.title.symbols', 'file', fileNameOf]],
    ['lsp_workspace_symbols', ['ai.title.workspaceSymbols', 'q', beginningOf('query')]],
    ['lsp_hover', ['ai.title.hover', 'file', placeOf]],
  ],
)

/** A plugin's tool counts as the built-in tool of the same name. */
export const withoutPluginPrefix = (tool: string): string => tool.replace(/^plugin_[^_]+_/, '')

/** The model wrote the arguments: one that is no text counts as empty. */
export function textArgument(args: ToolArgs, name: string): string {
  const value = args?.[name]
  return typeof value === 'string' ? value : ''
}

export function toolTitle(tool: string, args: ToolArgs, t: Translate): string {
  const name = withoutPluginPrefix(tool)
  const title = TITLES.get(name)
  if (title) {
    const [key, placeholder, subjectOf] = title
    const subject = subjectOf(args)
    if (subject) return t(key, { [placeholder]: subject })
  }
  const label = TOOL_LABELS.get(name)
  return label ? t(label) : (pluginToolLabel(tool) ?? name)
}

/** The first that is given: tools of one name do not all call their argument alike. */
function whole(...names: string[]) {
  return (args: ToolArgs) => firstText(...names.map((name) => args?.[name]))
}

function sketchOf(args: ToolArgs): string {
  return baseName(firstText(args?.sketch_name, args?.sketch_path))
}

function beginningOf(name: string) {
  return (args: ToolArgs) => cutText(textArgument(args, name), MAX_ARGUMENT_CHARS)
}

function fileNameOf(args: ToolArgs): string {
  return baseName(textArgument(args, 'file_path'))
}

function placeOf(args: ToolArgs): string {
  const file = fileNameOf(args)
  return file && args?.line !== undefined ? `${file}:${args.line}` : file
}
