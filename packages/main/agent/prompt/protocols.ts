/** How the model is to work: in short for a strong model, in full for any other, step by step for a small one. */
import type { AgentMode } from '@larkspan/core/types/permissions.ts'
import { buildModelFamilyGuidance, isFastModel, isStrongModel } from '@larkspan/engine/prompt/modelTiers.ts'
import {
  buildPluginPromptSection,
  describeHiddenPluginTools,
} from '../../toolchain/pluginTools/agentTools.ts'
import {
  hasAnyVisibleTool,
  type PromptContext,
  type PromptTool,
  reachesPluginTools,
} from './PromptContext.ts'
import { protocolsFull } from './protocolsFull.ts'
import { protocolsMinimal } from './protocolsMinimal.ts'

const MODE_TEXTS: Record<AgentMode, string> = {
  auto: 'AUTO (all tools execute immediately — be efficient, chain tool calls as needed)',
  default:
    'DEFAULT (queries, and edits of files in the open project, run at once, and the user can undo the edits; before anything else that creates, changes, deletes or runs something the user is asked)',
  plan: `PLAN (read-only). Until the user approves via submit_plan, stay in plan mode:
- Explore with read-only tools only (list, read, search, language server, git status, web). Never edit, write or delete files, change configuration, run generators or formatters that modify tracked files, or commit.
- The tool catalog is the same in every mode. This rule overrides any later tool description that implies changes.
- Do not use todo_write while planning: the plan belongs in submit_plan, the checklist is for the work after approval.
- Use ask_user only for choices that are the user's to make, or for material ambiguity that inspection cannot resolve.
- The plan must be decision-complete: goal and success criteria, the work grouped by subsystem, changes to public interfaces, schemas and data flow, edge cases, failure modes, tests, acceptance criteria and explicit assumptions. Another engineer must be able to implement it without further design decisions.
- When ready, call submit_plan({plan}) as the ONLY and LAST tool call of that reply. Write no plan as plain text, and do not ask whether to proceed.
- A verbal agreement or an answer to a question is not approval. Only the approval of the plan unlocks writes.`,
}

/** Advice on tools that is given, in this order, while one of them is shown. */
const TOOL_GUIDES: { tools: PromptTool[]; title: string; text: string }[] = [
  {
    tools: ['lsp_*'],
    title: 'lsp_*（LSP 代码智能）',
    text: 'lsp_definition / lsp_references / lsp_hover / lsp_symbols 需要文件以及符号所在的行和列（均从 1 开始），所以先用 read_file 或 lsp_symbols 确定位置。要按名字在整个项目里找符号，用 code_symbols（符号索引，更快也更稳定）。语言服务器只认识它解析过的文件：文件不存在或尚未解析时，改用 read_file / search_files。',
  },
]

const FAST_MODEL_SCAFFOLDING = `
## FAST-MODEL SCAFFOLDING — new projects
Follow this literally; do not improvise a single-file layout:
1. List the distinct concerns (for example: clock driver, display scan, keys, timer, main).
2. Give each concern one file, and add a thin entry file (argument parsing and dispatch only) and a README. Write this layout into the checklist and into your first reply.
3. In C and embedded projects of several files, write the headers and contracts first (pins, types, prototypes, include guards), then each source file.
4. Create the project, then write each file. Keep the entry file to wiring, initialisation and the main loop.
5. Build and run. If the entry file would pass about 300 lines, stop and split it by responsibility. Never make copies of the main file.
6. Before you call it done, run a real check that exercises the change: build and run the entry point, or compile the firmware. A syntax-only check, or a command that failed to start, does not count.
7. In the final reply give the file map, the exact command to build and run, and the result of the verification or what is unverified.
`

export function protocols(context: PromptContext): string {
  const { modelLabel, agentMode = 'auto', project } = context
  // Without a project every plugin's tools are offered, so here the type must not fall back to "generic".
  const pluginLines = [
    reachesPluginTools(context) && buildPluginPromptSection(project?.projectType),
    hasAnyVisibleTool(context, 'tool_search') && describeHiddenPluginTools(project?.projectType),
  ]
    .filter(Boolean)
    .join('\n')
  const rules = (isStrongModel(modelLabel) ? protocolsMinimal : protocolsFull)(context, pluginLines)
  return [
    `${rules}\n- Current mode: ${MODE_TEXTS[agentMode]}\n`,
    buildModelFamilyGuidance(modelLabel),
    toolGuides(context),
    isFastModel(modelLabel) ? FAST_MODEL_SCAFFOLDING : '',
  ].join('')
}

function toolGuides(context: PromptContext): string {
  const guides = TOOL_GUIDES.filter(({ tools }) => hasAnyVisibleTool(context, ...tools))
  const texts = guides.map(({ title, text }) => `### ${title}\n${text}`)
  return texts.length > 0 ? `\n\n## TOOL GUIDES（工具使用引导，按工具注册）\n${texts.join('\n\n')}\n` : ''
}
