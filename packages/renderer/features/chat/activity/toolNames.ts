/** How a tool call is called in the chat: by what it does and to what, else by its tool. */
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { asText } from '@larkspan/core/json/coerce.ts'
import { firstText } from '@larkspan/core/json/jsonFields.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { Translate } from '../../../base/i18n/text.ts'
import { inTrueOrder } from '../../../base/kit/inTrueOrder.ts'
import { baseName } from '../../editor/paths.ts'
import { pluginToolLabel } from '../../plugins/pluginContributionStore.ts'
import { type KnownTool, toolLabel, withoutPluginPrefix } from './toolLooks.ts'

/**
 * Builds the title of a tool call from its name and arguments. A table gives each tool a text, the
 * placeholder in it and a function that picks the subject out of the arguments. When the tool has
 * no entry or the subject comes out empty, the title falls back to the tool's label, then to the
 * plugin's own label, and at last to the bare name.
 */
export type ToolArgs = Record<string, unknown> | undefined

const MAX_ARGUMENT_CHARS = 40

/** The text, and what fills its placeholder. */
type Title = [key: AppTextKey, placeholder: string, subjectOf: (args: ToolArgs) => string]

/**
 * The functions called here stand further down, which works because function declarations are
 * hoisted; as const arrows they would throw while the module loads. Keys are checked against
 * KnownTool, yet the map can be asked for any string.
 */
const TITLES: ReadonlyMap<string, Title> = new Map<KnownTool, Title>([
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
])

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
    // An empty subject would leave a gap in the sentence, so a "read_file" call without a path
    // shows the tool's plain label instead.
    const subject = inTrueOrder(subjectOf(args))
    if (subject) return t(key, { [placeholder]: subject })
  }
  const label = toolLabel(tool)
  // The plugin's label is looked up by the full name, prefix included, unlike the two tables
  // before it.
  return label ? t(label) : (pluginToolLabel(tool) ?? name)
}

/** The first that is given: tools of one name do not all call their argument alike. */
function whole(...names: string[]) {
  // The order of the names is their priority: for "create_sketch", sketch_name comes before name.
  return (args: ToolArgs) => firstText(...names.map((name) => args?.[name]))
}

function sketchOf(args: ToolArgs): string {
  return baseName(firstText(args?.sketch_name, args?.sketch_path))
}

function beginningOf(name: string) {
  // Goes through textArgument, so an argument that is not a string gives an empty subject, not a
  // printed object.
  return (args: ToolArgs) => cutText(textArgument(args, name), MAX_ARGUMENT_CHARS)
}

function fileNameOf(args: ToolArgs): string {
  return baseName(textArgument(args, 'file_path'))
}

function placeOf(args: ToolArgs): string {
  const file = fileNameOf(args)
  // Not read with textArgument, which would drop a line given as a number.
  const line = asText(args?.line)
  // Gives "main.cpp:12" with both parts and "main.cpp" without a line. Without a file the line is
  // dropped too, so the title falls back to the label.
  return file && line ? `${file}:${line}` : file
}
