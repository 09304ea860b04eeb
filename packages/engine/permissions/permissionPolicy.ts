/** The two questions before every tool call: does plan mode bar it, and must the user confirm it? */
import { basename, dirname, join, relative } from 'node:path'
import {
  COMMAND_TOOLS,
  FILE_TOOLS,
  PROJECT_EDIT_TOOLS,
  toolFacts,
  toolsThat,
} from '@larkspan/core/agent/toolFacts.ts'
import { asText } from '@larkspan/core/json/coerce.ts'
import type { AgentMode, ToolCategory } from '@larkspan/core/types/permissions.ts'
import { within } from '@larkspan/system/pathGuard.ts'
import { isProtectedPath } from '../commands/commandWrites.ts'
import { isAskedInAutoMode, type Surroundings, scopeOfCommand } from '../commands/consent.ts'
import { getTerminalPrefix } from '../commands/getTerminalPrefix.ts'
import { isReadOnlyCommand } from '../commands/isReadOnlyCommand.ts'

export interface PermissionInput {
  /** Without a mode, everything that changes something is asked. */
  mode?: AgentMode
  category: ToolCategory
  toolName: string
  /** As they will run, after the hooks. */
  args: Record<string, unknown>
  planApproved: boolean
  /** How often the user has refused calls with this call's denial key in this run. */
  denialHits: number
  projectPath?: string
  /** The folder in which the run works: the one around the project, or the project alone. */
  workspacePath?: string
  /** The canonical path that the call will write, or the folder of its command, where the host could resolve one. */
  targetPath?: string | null
  /** The host says that this path counts as outside every project. */
  isSharedTarget?: boolean
  forceConfirm?: boolean
}

const DENIALS_BEFORE_ALWAYS_ASKING = 3
const UNASKED_TOOLS = [...PROJECT_EDIT_TOOLS, ...toolsThat(({ does }) => does === 'proposes')]

/** Whether the call is refused without asking, because no plan has been approved yet. */
export function isPlanGated(input: PermissionInput): boolean {
  return !input.planApproved && !onlyReads(input)
}

export function computeNeedsConfirm(input: PermissionInput): boolean {
  const { mode, category, denialHits, forceConfirm } = input
  if (forceConfirm || category === 'delete' || editsOutsideProject(input)) return true
  if (category !== 'query' && denialHits >= DENIALS_BEFORE_ALWAYS_ASKING) return true
  if (mode === 'auto') return runsRiskyCommand(input) || writesProtectedFile(input)
  return !onlyReads(input) && !isAutoProjectEdit(input)
}

/** An edit that `default` mode makes unasked, since the user can undo it. What cannot be established is asked. */
export function isAutoProjectEdit(input: PermissionInput): boolean {
  const { mode, toolName, targetPath, projectPath, isSharedTarget } = input
  if (mode !== 'default' || !UNASKED_TOOLS.includes(toolName) || !targetPath || isSharedTarget) return false
  return isInsideProject(targetPath, projectPath) && !isProtectedPath(targetPath)
}

export const isInsideProject = (targetPath = '', projectPath = ''): boolean => within(projectPath, targetPath)

/**
 * What a consent for the rest of the session covers: the calls with the same answer here, and below a folder that ends in
 * `**` all edits. It is no more than the card has shown. Nothing for a call that is asked each time.
 */
export function sessionScopeOf(input: PermissionInput): string | undefined {
  const { toolName, category, args, targetPath, projectPath } = input
  if (category === 'delete' || toolFacts(toolName)?.isAskedEachTime) return undefined
  if (COMMAND_TOOLS.includes(toolName)) {
    const command = commandOf(args).trim()
    return command ? scopeOfCommand(command, surroundingsOf(input)) : `${toolName} *`
  }
  if (!PROJECT_EDIT_TOOLS.includes(toolName)) return toolName
  if (!targetPath) return undefined
  if (writesProtectedFile(input)) return targetPath
  const folder = dirname(targetPath)
  return join(folder, holdsProjects(folder, projectPath) ? '*' : '**')
}

/** All that lies in such a folder is more than a card can show, so only its own files count. */
const holdsProjects = (folder: string, projectPath = '') =>
  !projectPath ||
  isInsideProject(projectPath, folder) ||
  /^(?:libraries|hardware|node_modules)$/i.test(basename(folder))

/** The key under which the user's refusals are counted: refusing `git push` does not count against `rm`. */
export function denialKeyFor(toolName: string, args: Record<string, unknown>): string {
  return toolName === 'terminal' ? `terminal:${getTerminalPrefix(commandOf(args))}` : toolName
}

function onlyReads(input: PermissionInput): boolean {
  const { category, toolName, args, targetPath } = input
  if (category === 'query') return true
  const isQuery = toolName === 'terminal' && isReadOnlyCommand(commandOf(args), targetPath ?? undefined)
  // What auto mode asks about runs unasked in no mode.
  return isQuery && !runsRiskyCommand(input)
}

function editsOutsideProject({
  toolName,
  targetPath,
  projectPath,
  isSharedTarget,
}: PermissionInput): boolean {
  if (!PROJECT_EDIT_TOOLS.includes(toolName) || !targetPath) return false
  return !!isSharedTarget || (!!projectPath && !isInsideProject(targetPath, projectPath))
}

const runsRiskyCommand = (input: PermissionInput) =>
  COMMAND_TOOLS.includes(input.toolName) && isAskedInAutoMode(commandOf(input.args), surroundingsOf(input))

function surroundingsOf({ targetPath, projectPath, workspacePath }: PermissionInput): Surroundings {
  const folder = targetPath ?? undefined
  return { folder, projectPath, workspace: workspacePath || (projectPath ? dirname(projectPath) : folder) }
}

/** The target is tested too, because other arguments and links also decide where a file lands. */
function writesProtectedFile({ toolName, args, targetPath, projectPath }: PermissionInput): boolean {
  if (!FILE_TOOLS.includes(toolName)) return false
  const target = targetPath && projectPath ? relative(projectPath, targetPath) : targetPath
  return isProtectedPath(asText(args.file_path || args.folder)) || isProtectedPath(target ?? '')
}

const commandOf = (args: Record<string, unknown>) => asText(args.command)
