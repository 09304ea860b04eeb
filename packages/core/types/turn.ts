/** What the page hears during a turn besides the engine's own events (`agentRun.ts`). */
import type { CreditsUpdate } from './account.ts'
import type { AgentStreamEvent } from './agentRun.ts'
import type { AskUserQuestion } from './askUser.ts'
import type { ToolCategory } from './permissions.ts'

/** `turnId` is the id of the user message that started the turn: a stopped turn may still speak after the next began. */
export type OfTurn<Event> = Event & { turnId?: string }

/** Every form has `content` and `done`; the other keys tell the forms apart. */
export type TurnStreamEvent = AgentStreamEvent & {
  /** A model call begins: the next text is a new paragraph, and a `restart` takes the reply back to here. */
  callStart?: true
  reasoning?: string
  /** Charged since the last such event. */
  credits?: CreditsUpdate
}

export interface CallTarget {
  path: string
  isNew: boolean
  /** Of the project in which the agent works just then. */
  isOutside: boolean
  projectPath: string
}

/** A tool call waits for the user's consent. */
export interface ToolPendingEvent {
  /** The id of the step's other events. */
  id: string
  tool: string
  status: 'pending'
  args: Record<string, unknown>
  category: ToolCategory
  decisionId: string
  /** What a consent for the rest of the session covers: the calls that have the same. Absent when each is asked. */
  permissionPattern?: string
  /** The file that the call would write, or the folder in which its command would run. */
  target?: CallTarget
  /** The step under which the call of a nested run is shown. */
  groupId?: string
}

export interface UserQuestionEvent {
  decisionId: string
  questions: AskUserQuestion[]
}

/** A file before and after a tool wrote it. */
export interface ToolDetailEvent {
  path: string
  before: string
  after: string
  truncated: boolean
}

export interface FileChangedEvent {
  path: string
  content: string
  deleted?: boolean
  /** The user asked for it (a rewind, a checkout): open tabs follow, none is opened. */
  source?: 'user'
  /** Another view shows it, such as the product board: an open tab follows, none is opened. */
  withoutTab?: boolean
  /** `content` is only the file's beginning, or nothing of it: it must not become a tab's text. */
  cut?: boolean
  binary?: boolean
}
