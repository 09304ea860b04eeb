/** Sorts a reply's work log and reasoning into what its activity block shows. */
import { VERIFIER_STEP_TOOL } from '@larkspan/core/types/chat.ts'
import type { ToolLogEntry, WorkLogEntry } from '@larkspan/core/types/conversation.ts'
import { type KnownTool, withoutPluginPrefix } from './toolLooks.ts'

/**
 * Turns a reply's log into display items in one pass, in log order. Ordinary tool steps and
 * stretches of reasoning gather in the group at the end of the list; a text or an action tool gets
 * its own item, so whatever follows starts a new group. Reasoning is cut at the offsets that tool
 * steps carry, and a running position marks how much of it has been placed.
 */
export type GroupMember =
  { kind: 'thinking'; key: string; text: string } | { kind: 'tool'; key: string; step: ToolLogEntry }

/** A key stays the same while the log grows. */
export type ActivityItem = { key: string } & (
  | { kind: 'thought' | 'text'; text: string }
  /** A step in a row of its own, with the steps of the run that it started. */
  | { kind: 'single'; step: ToolLogEntry; subSteps: ToolLogEntry[] }
  | { kind: 'group'; members: GroupMember[] }
)

/** What the user wants to see happen: these never vanish into a group. */
const ACTION_TOOLS: ReadonlySet<string> = new Set<KnownTool>([
  'compile',
  'upload',
  'select_board',
  'select_port',
  'install_library',
  'create_project',
  'create_sketch',
  'open_project',
  'open_sketch',
  'task',
  VERIFIER_STEP_TOOL,
])

const thinkingKeyAt = (offset: number): string => `think:${offset}`

export function groupActivity(
  entries: readonly WorkLogEntry[],
  thinking = '',
  { insideSubRun = false } = {},
): ActivityItem[] {
  const items: ActivityItem[] = []
  let thinkingShown = 0

  function join(member: GroupMember): void {
    const last = items.at(-1)
    if (last?.kind === 'group') last.members.push(member)
    else items.push({ kind: 'group', key: `g:${member.key}`, members: [member] })
  }

  // Advances by the length of the slice, not to the offset. With 10 characters of reasoning, an
  // offset of 12 moves the position to 10, and an offset already passed yields an empty slice and
  // changes nothing.
  function showThinkingUpTo(offset: number): void {
    const text = thinking.slice(thinkingShown, offset)
    if (text) join({ kind: 'thinking', key: thinkingKeyAt(thinkingShown), text })
    thinkingShown += text.length
  }

  // Without offsets nothing says where the reasoning belongs, so it all goes on top as one
  // thought.
  const isInterleaved = entries.some((entry) => entry.type === 'tool' && entry.thinkingAt !== undefined)
  if (thinking && !isInterleaved) items.push({ kind: 'thought', key: thinkingKeyAt(0), text: thinking })

  for (const [index, entry] of entries.entries()) {
    if (entry.type === 'text') {
      items.push({ kind: 'text', key: `text:${index}`, text: entry.text })
      continue
    }
    if (entry.thinkingAt !== undefined) showThinkingUpTo(entry.thinkingAt)
    const key = `t:${entry.id}`
    const isSubStep = !insideSubRun && entry.groupId !== undefined
    // Reasoning placed just before a sub-step forms a group after its parent, so groups of
    // reasoning alone are skipped. Any other item in between hides the parent, and the sub-step
    // then gets its own row.
    const parent = isSubStep ? items.findLast((item) => !isOnlyThinking(item)) : undefined
    if (parent?.kind === 'single' && parent.step.id === entry.groupId) parent.subSteps.push(entry)
    else if (isSubStep || ACTION_TOOLS.has(withoutPluginPrefix(entry.tool))) {
      items.push({ kind: 'single', key, step: entry, subSteps: [] })
    } else join({ kind: 'tool', key, step: entry })
  }
  // Reasoning after the last tool step's offset has no later step to place it.
  if (isInterleaved) showThinkingUpTo(thinking.length)
  return items
}

const isOnlyThinking = (item: ActivityItem): boolean =>
  item.kind === 'group' && item.members.every((member) => member.kind === 'thinking')
