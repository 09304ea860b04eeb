/** A chat as it is saved. */

/** A saved message keeps every field that it was given; only these two are known to be there. */
export interface SavedMessage {
  role: string
  content: string
  [field: string]: unknown
}

export interface ChatSessionRecord<Message = SavedMessage> {
  id: string
  title: string
  messages: Message[]
  mode?: string
  modelId?: string
  projectPath?: string | null
  projectType?: string | null
  plan?: unknown
  timestamp?: number
}

/** One row of the list of saved chats. */
export interface SessionMeta {
  id: string
  title: string
  ts: number
  messageCount: number
  projectPath: string | null
  projectType: string | null
  mode?: string
  modelId?: string
}

/** A position means the numbering that the operations before it left: deleting leaves gaps, inserting moves. */
export type SessionRevisionOp =
  | {
      type: 'replace_all'
      messages: unknown[]
      meta?: Partial<Omit<ChatSessionRecord, 'id' | 'messages' | 'timestamp'>>
    }
  /** Both ends included. */
  | { type: 'delete_range'; fromSeq: number; toSeq?: number }
  /** After the message at `atSeq`; -1 puts them first. */
  | { type: 'insert'; atSeq: number; messages: unknown[] }
  | { type: 'update'; seq: number; message: unknown }

/** The ids that may name a file. */
export const SESSION_ID_RE = /^[\w-]{1,64}$/

/** The chat of a scheduled run is opened from its inbox, and never listed among the user's own. */
export const isScheduledSessionId = (id: string): boolean => id.startsWith('sched_')
