/** How each tool is called and drawn in the chat, and by which phrase the heading of a group counts it. */
import { isToolName, type ToolName } from '@larkspan/core/agent/toolFacts.ts'
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { VERIFIER_STEP_TOOL } from '@larkspan/core/types/chat.ts'
import {
  BookOpen,
  Bot,
  Box,
  Bug,
  Code,
  Cpu,
  Crosshair,
  Download,
  FilePen,
  FilePlus,
  FileSearch,
  FileText,
  FlaskConical,
  FolderOpen,
  FolderPlus,
  Globe,
  Hammer,
  Info,
  ListChecks,
  ListTree,
  type LucideIcon,
  Package,
  Pencil,
  Plug,
  Power,
  Radio,
  ScrollText,
  Search,
  Send,
  ShieldCheck,
  ShoppingCart,
  Terminal,
  ToggleRight,
  Trash2,
  Upload,
  Waypoints,
  Wrench,
} from 'lucide-react'

/**
 * Two tables give each known tool its label, icon and group, and they are merged into one map that
 * the lookups at the end share. Each lookup first strips the plugin prefix, so a plugin's tool
 * looks like the built-in one of the same name. What the map leaves open gets a default: the
 * wrench as icon, and as group a match by name pattern or else 'tools'. These group names also
 * form the text keys of a group's heading, so a new one needs its texts there.
 */
export type ToolGroup =
  'read' | 'search' | 'write' | 'edit' | 'commands' | 'web' | 'image' | 'subagents' | 'plan' | 'tools'

/** Without a label the bare name is shown. */
type Look = [label: AppTextKey | null, icon?: LucideIcon, group?: ToolGroup]

/**
 * The Record type demands an entry for every ToolName, so a new built-in tool does not compile
 * until it has a look. Leaving out the icon or the group is allowed and leads to the defaults
 * below.
 */
const OWN_TOOLS: Record<ToolName, Look> = {
  list_files: ['ai.tool.listFiles', ListTree, 'read'],
  read_file: ['ai.tool.readFile', FileText, 'read'],
  search_files: ['ai.tool.searchFiles', Search, 'search'],
  find_files: ['ai.tool.findFiles', FileSearch, 'search'],
  write_file: ['ai.tool.writeFile', FilePen, 'write'],
  edit_file: ['ai.tool.editFile', Pencil, 'edit'],
  add_file: ['ai.tool.addFile', FilePlus, 'write'],
  delete_file: ['ai.tool.deleteFile', Trash2],
  delete_folder: ['ai.tool.deleteFolder', Trash2],

  code_symbols: [null, Code, 'search'],
  lsp_definition: ['ai.tool.definition', Crosshair, 'search'],
  lsp_references: ['ai.tool.references', Waypoints, 'search'],
  lsp_symbols: ['ai.tool.symbols', ListTree, 'search'],
  lsp_hover: ['ai.tool.hover', Info, 'search'],
  lsp_workspace_symbols: ['ai.tool.workspaceSymbols', Waypoints, 'search'],
  read_diagnostics: ['ai.tool.readDiagnostics'],
  git_status: ['ai.tool.gitStatus'],
  git_diff: ['ai.tool.gitDiff'],

  terminal: [null, Terminal, 'commands'],
  run_test: ['ai.tool.runTest', FlaskConical, 'commands'],
  stop_background: ['ai.tool.stopBackground'],

  web_search: ['ai.tool.webSearch', Globe, 'web'],
  web_fetch: ['ai.tool.webFetch', Download, 'web'],
  analyze_image: ['ai.tool.analyzeImage'],
  read_pdf: ['ai.tool.readPdf'],

  ask_user: ['ai.tool.askUser'],
  create_project: ['ai.tool.createProject', FolderPlus],
  create_sketch: ['ai.tool.createProject', FolderPlus],
  open_project: ['ai.tool.openProject', FolderOpen],
  open_sketch: ['ai.tool.openProject', FolderOpen],
  todo_write: ['ai.tool.todoWrite', Wrench, 'plan'],
  task: ['ai.tool.task', Bot, 'subagents'],
  submit_plan: ['ai.tool.submitPlan', Wrench, 'plan'],
  set_agent_mode: ['ai.tool.setAgentMode'],
  tool_search: ['ai.tool.findTools'],

  remember: ['ai.tool.remember'],
  forget: ['ai.tool.forget'],
  list_memories: ['ai.tool.listMemories'],
  search_sessions: ['ai.tool.searchSessions'],
  reference_session: ['ai.tool.referenceSession'],

  skill_list: ['ai.tool.skillList', ScrollText],
  skill: ['ai.tool.skillLoad', BookOpen],
  skill_add: ['ai.tool.skillAdd', FilePlus],
  skill_remove: ['ai.tool.skillRemove', Trash2],
  skill_toggle: ['ai.tool.skillToggle', ToggleRight],

  list_plugins: ['ai.tool.listPlugins'],
  plugin_market_search: ['ai.tool.pluginMarketSearch'],
  plugin_install: ['ai.tool.pluginInstall'],
  plugin_uninstall: ['ai.tool.pluginUninstall'],
  plugin_start: ['ai.tool.pluginStart'],
  plugin_stop: ['ai.tool.pluginStop'],
  plugin_restart: ['ai.tool.pluginRestart'],
  set_plugin_active: ['ai.tool.pluginToggle'],

  mcp_list_servers: ['ai.tool.mcpListServers'],
  mcp_test_server: ['ai.tool.mcpTestServer'],
  mcp_add_server: ['ai.tool.mcpAddServer'],
  mcp_remove_server: ['ai.tool.mcpRemoveServer'],
  mcp_set_server_enabled: ['ai.tool.mcpToggleServer'],

  schedule_list: ['ai.tool.scheduleList'],
  schedule_create: ['ai.tool.scheduleCreate'],
  schedule_update: ['ai.tool.scheduleUpdate'],
  schedule_cancel: ['ai.tool.scheduleCancel'],

  propose_criteria: ['ai.tool.proposeCriteria', ListChecks],
  propose_shape: ['ai.tool.proposeShape', Box],
  propose_bom: ['ai.tool.proposeBom', ShoppingCart],
  record_evidence: ['ai.tool.recordEvidence', ShieldCheck],
  build_package: ['ai.tool.buildPackage', Package],
}

/** Those that plugins bring, and the steps that the engine takes by itself. */
const OTHER_TOOLS = {
  compile: ['ai.tool.compile', Hammer],
  upload: ['ai.tool.upload', Upload],
  select_board: [null],
  select_port: [null],
  get_board_info: ['ai.tool.boardInfo', Info],
  install_library: ['ai.tool.installLibrary', Package],
  list_installed_libraries: ['ai.tool.installedLibraries', Package],
  search_libraries: ['ai.tool.searchLibraries', Search],
  list_ports: ['ai.tool.listPorts', Plug],
  list_platforms: ['ai.tool.listPlatforms', Cpu],
  serial_log_open: ['ai.tool.serialLogOpen', Radio],
  serial_log: ['ai.tool.serialLog', ScrollText],
  serial_grep: ['ai.tool.serialGrep', Search],
  serial_send: ['ai.tool.serialSend', Send],
  serial_log_close: ['ai.tool.serialLogClose', Power],
  analyze_crash: ['ai.tool.crashAnalyze', Bug],
  apply_patch: [null, Wrench, 'edit'],
  read_image: [null, Wrench, 'image'],
  [VERIFIER_STEP_TOOL]: ['ai.tool.verifier', ShieldCheck],
  structured_output: ['ai.tool.report'],
} satisfies Record<string, Look>

/**
 * The second table is checked with satisfies instead of a type annotation, which keeps its literal
 * keys. Annotated as Record<string, Look>, it would widen this type to any string, and misspelt
 * names in the lists typed by it would go unnoticed.
 */
export type KnownTool = ToolName | keyof typeof OTHER_TOOLS

/**
 * The second table is spread last, so its entry would win if a name stood in both. The map takes
 * any string as key, since tool names also come from outside these tables.
 */
const LOOKS = new Map<string, Look>(Object.entries({ ...OWN_TOOLS, ...OTHER_TOOLS }))

/**
 * Consulted only for a name whose look is missing or has no group, and the first match wins. The
 * terminal pattern needs the underscore: "terminal" itself gets its group from the table.
 */
const GROUPS_BY_NAME: [names: RegExp, group: ToolGroup][] = [
  [/^lsp_/, 'search'],
  [/^terminal_/, 'commands'],
  [/^subagent/, 'subagents'],
  [/_goal$/, 'plan'],
]

/** A plugin's tool counts as the built-in tool of the same name. */
export const withoutPluginPrefix = (tool: string): string =>
  isToolName(tool) ? tool : tool.replace(/^plugin_[^_]+_/, '')

/**
 * Stripping checks for built-in names first, because "plugin_market_search" has the shape of a
 * prefixed name and would otherwise shrink to "search". For a real prefix, "plugin_demo_compile"
 * finds the look of "compile".
 */
const lookOf = (tool: string): Look | undefined => LOOKS.get(withoutPluginPrefix(tool))

/**
 * Null means a known tool that is shown by its bare name, undefined a tool that is in neither
 * table. A caller that tests only for truth treats both alike.
 */
export const toolLabel = (tool: string): AppTextKey | null | undefined => lookOf(tool)?.[0]

/**
 * An entry without an icon and an unknown tool both end at the wrench, so callers can draw the
 * result without a check.
 */
export const toolIcon = (tool: string): LucideIcon => lookOf(tool)?.[1] ?? Wrench

/**
 * Always yields a group, so that every tool can be counted in a heading. For example "read_file"
 * is 'read' by its look, "terminal_output" is 'commands' by pattern, and "delete_file", which has
 * a look without a group and fits no pattern, is 'tools'.
 */
export function toolGroup(tool: string): ToolGroup {
  // The patterns are anchored at the start of the name, so a plugin prefix left in place would
  // keep most of them from matching.
  const name = withoutPluginPrefix(tool)
  return lookOf(tool)?.[2] ?? GROUPS_BY_NAME.find(([names]) => names.test(name))?.[1] ?? 'tools'
}
