/** Checks of the records that a chat sends. Messages pass whole: what a newer version has put in them is kept. */
import { expecting, fields, list, maybe, number, oneOf, type Read, record, text } from '../json/checks.ts'
import { isRecord } from '../json/isRecord.ts'
import type { ChatMessage } from '../types/chat.ts'
import type { ActivePlan, DisplayMessage, SavedMessage, SessionRevisionOp } from '../types/conversation.ts'

const MODEL_ROLES = ['system', 'user', 'assistant', 'tool']

const messageOf = <Message>(roles: unknown[]) =>
  expecting<Message>(
    'a message',
    (value) => isRecord(value) && roles.includes(value.role) && typeof (value.content ?? '') === 'string',
  )

export const chatMessage = messageOf<ChatMessage>(MODEL_ROLES)
export const displayMessage = messageOf<DisplayMessage>(['user', 'assistant'])
export const savedMessage = messageOf<SavedMessage>(MODEL_ROLES)
export const activePlan = expecting<ActivePlan>('a plan', isRecord)
export const agentMode = oneOf('default', 'auto', 'plan')

const messages = list(savedMessage)
const REVISION_OPS = {
  replace_all: fields({ type: oneOf('replace_all'), messages }),
  delete_range: fields({ type: oneOf('delete_range'), fromSeq: number, toSeq: maybe(number) }),
  insert: fields({ type: oneOf('insert'), atSeq: number, messages }),
  update: fields({ type: oneOf('update'), seq: number, message: savedMessage }),
}

export const revisionOp: Read<SessionRevisionOp> = (value) =>
  REVISION_OPS[oneOf('replace_all', 'delete_range', 'insert', 'update')(record(value).type)](value)

export const userAnswer = fields({ selected: maybe(list(text)), other: maybe(text) })
