/**
 * What is known of each of the agent's own tools: whoever treats one tool unlike another asks here. A new tool begins
 * with its row. The compiler then asks how it looks in the chat, and a test for its definition (`main/agent/tools`).
 */
import type { ToolCategory } from '../types/permissions.ts'

interface ToolFacts {
  /** What the permission policy goes by: a `query` runs unasked in every mode, even before a plan is approved. */
  category: ToolCategory
  /** The user is asked in every mode. */
  forceConfirm?: true
  /** No consent lasts: the next call may bring in, open up or take away something quite different. */
  isAskedEachTime?: true
  /** Whether a success moves the job on. Looking around again and again does not. */
  isProgress: boolean
  /**
   * The runs that may call it though nobody follows them. `research` is for tools that change nothing, ask nobody,
   * delegate nothing and cost no credits: sub-agents and scheduled tasks get these. `background` is for tasks that the
   * user sent there, `copy` for runs of either kind that write in a copy of the project.
   */
  unattended: readonly ('research' | 'background' | 'copy')[]
  /** May run beside other calls of the same reply. */
  concurrencySafe?: boolean
  does?: Deed
  /** What it writes into the product's folder: always, or only when this argument is given. */
  writes?: Readonly<Record<string, string>>

  /** Its result is somebody else's text, in which "CMD FAILED" or "HTTP 404" does not mean that the call failed. */
  quotes?: true
  /** Its result is long, so the model is shown where it ends. */
  isFramed?: true
  /** How much is left of its result later on: the model keeps quoting what it has read, listings it looks at once. */
  remembered?: 'long' | 'briefly'
}

type Deed =
  /** Writes the file in its argument `file_path`, and the user can undo it. */
  | 'editsFile'
  | 'deletesFiles'
  /** Writes into the open product what the user then confirms on a card of its own, and can undo. */
  | 'proposes'
  /** Runs its argument `command`. A success may prove that the work is sound. */
  | 'runsCommand'
  /** More than a look, though it needs no permission: opens a dialog, starts a run, changes what this one works on. */
  | 'steersRun'

const LOOKS = {
  category: 'query',
  isProgress: false,
  concurrencySafe: true,
  unattended: ['research', 'background'],
} as const
/** Costs credits, tells nothing about the code, or does what another tool does better. */
const LOOKS_ELSEWHERE = { ...LOOKS, unattended: ['background'] } as const
const CHANGES = { category: 'modify', isProgress: true, unattended: [] } as const
const EDITS = { ...CHANGES, does: 'editsFile', unattended: ['copy'] } as const
const DELETES = { ...CHANGES, category: 'delete', does: 'deletesFiles' } as const
const STEERS = { ...CHANGES, category: 'query', does: 'steersRun' } as const
const PROPOSES = { ...CHANGES, does: 'proposes' } as const
const RUNS = { ...CHANGES, category: 'execute', does: 'runsCommand', isFramed: true } as const

/** The order shows: a refused sub-agent is told which tools it has. */
const TOOLS = {
  list_files: { ...LOOKS, quotes: true, remembered: 'briefly' },
  read_file: { ...LOOKS, quotes: true, isFramed: true, remembered: 'long' },
  search_files: { ...LOOKS, quotes: true, isFramed: true },
  find_files: { ...LOOKS, quotes: true },
  write_file: EDITS,
  edit_file: EDITS,
  add_file: { ...EDITS, category: 'create' },
  delete_file: DELETES,
  delete_folder: DELETES,

  code_symbols: { ...LOOKS, concurrencySafe: false, unattended: ['research'], isFramed: true },
  lsp_definition: LOOKS,
  lsp_references: LOOKS,
  lsp_symbols: LOOKS,
  lsp_hover: LOOKS,
  lsp_workspace_symbols: LOOKS_ELSEWHERE,
  read_diagnostics: LOOKS,
  git_status: { ...LOOKS, quotes: true },
  git_diff: { ...LOOKS, quotes: true },

  terminal: RUNS,
  run_test: RUNS,
  stop_background: { ...CHANGES, category: 'execute' },

  web_search: { ...LOOKS, quotes: true, isFramed: true },
  web_fetch: { ...LOOKS, quotes: true, isFramed: true },
  analyze_image: { ...LOOKS_ELSEWHERE, remembered: 'long' },
  read_pdf: { ...LOOKS_ELSEWHERE, quotes: true, remembered: 'long' },

  ask_user: { ...STEERS, isProgress: false, unattended: ['background'] },
  create_project: { ...CHANGES, category: 'create' },
  create_sketch: { ...CHANGES, category: 'create' },
  open_project: STEERS,
  open_sketch: STEERS,
  todo_write: { ...STEERS, unattended: ['background'] },
  task: STEERS,
  submit_plan: { ...STEERS, unattended: ['background'] },
  set_agent_mode: { ...CHANGES, isProgress: false, isAskedEachTime: true },
  tool_search: { ...LOOKS, concurrencySafe: false, unattended: [] },

  remember: CHANGES,
  forget: CHANGES,
  list_memories: { ...LOOKS, quotes: true },
  search_sessions: { ...LOOKS_ELSEWHERE, quotes: true },
  reference_session: { ...LOOKS_ELSEWHERE, quotes: true },

  skill_list: { ...LOOKS, quotes: true },
  skill: { ...LOOKS, quotes: true },
  skill_add: CHANGES,
  skill_remove: { ...CHANGES, isAskedEachTime: true },
  skill_toggle: CHANGES,

  list_plugins: LOOKS,
  plugin_market_search: LOOKS_ELSEWHERE,
  plugin_install: { ...CHANGES, isAskedEachTime: true },
  plugin_uninstall: { ...CHANGES, category: 'delete' },
  plugin_start: CHANGES,
  plugin_stop: CHANGES,
  plugin_restart: CHANGES,
  set_plugin_active: CHANGES,

  mcp_list_servers: LOOKS,
  mcp_test_server: { ...CHANGES, isProgress: false },
  mcp_add_server: { ...CHANGES, forceConfirm: true, isAskedEachTime: true },
  mcp_remove_server: { ...CHANGES, isAskedEachTime: true },
  mcp_set_server_enabled: CHANGES,

  schedule_list: { ...LOOKS, concurrencySafe: false, unattended: [] },
  schedule_create: CHANGES,
  schedule_update: CHANGES,
  schedule_cancel: CHANGES,

  propose_criteria: { ...PROPOSES, writes: { 'spec.json': 'always', 'spec.md': 'summary' } },
  propose_shape: { ...PROPOSES, writes: { 'design/shape.json': 'always' } },
  propose_bom: { ...PROPOSES, writes: { 'bom.json': 'always', 'constraints.json': 'constraints' } },
  record_evidence: { ...CHANGES, writes: { 'evidence.jsonl': 'always' } },
  build_package: { ...CHANGES, writes: { 'hardware-package': 'always' } },
} as const satisfies Record<string, ToolFacts>

export type ToolName = keyof typeof TOOLS

/** Those that edit a file. */
export type EditTool = {
  [Name in ToolName]: (typeof TOOLS)[Name] extends { does: 'editsFile' } ? Name : never
}[ToolName]

/** Nothing for the tools of plugins and MCP servers. */
export function toolFacts(name: string): ToolFacts | undefined {
  return isToolName(name) ? TOOLS[name] : undefined
}

export const isToolName = (name: string): name is ToolName => Object.hasOwn(TOOLS, name)

export function toolsThat(fit: (facts: ToolFacts) => boolean | undefined): readonly string[] {
  return Object.entries(TOOLS).flatMap(([name, facts]) => (fit(facts) ? name : []))
}

export const PROJECT_EDIT_TOOLS = toolsThat(({ does }) => does === 'editsFile')
export const FILE_TOOLS = [...PROJECT_EDIT_TOOLS, ...toolsThat(({ does }) => does === 'deletesFiles')]
export const COMMAND_TOOLS = toolsThat(({ does }) => does === 'runsCommand')

/** What research agents and scheduled tasks may call. */
export const READ_ONLY_TOOLS = toolsThat(({ unattended }) => unattended.includes('research'))
/** The same on a copy of the project. No deleting, no commands, no memories: their effects would not stay in the copy. */
export const WRITE_ALLOWED_TOOLS = [
  ...READ_ONLY_TOOLS,
  ...toolsThat(({ unattended }) => unattended.includes('copy')),
]
