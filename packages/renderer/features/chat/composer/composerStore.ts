/** What the next message will hold. The input reports its text here, and takes one from here only when `fillCount` rises. */
import type { ChatAttachment } from '@larkspan/core/types/conversation.ts'
import { makeStore } from '../../../base/kit/makeStore.ts'
import { uiStore } from '../../../base/state/uiStore.ts'

export interface Draft {
  text: string
  skillIds: string[]
  attachments: ChatAttachment[]
}

interface ComposerState extends Draft {
  fillCount: number
  /** The user message that the draft will replace, together with all that follows it. */
  editedMessageId?: string
}

export const composerStore = makeStore<ComposerState>(() => ({
  text: '',
  skillIds: [],
  attachments: [],
  fillCount: 0,
}))

/** Attachments alone are no message. */
export const canSend = ({ text, skillIds }: Draft): boolean => text.trim() !== '' || skillIds.length > 0

export function clearComposer(): void {
  fill({ text: '', skillIds: [], attachments: [], editedMessageId: undefined })
}

/** Replaces the draft's text and attachments, and gives the composer the keyboard. */
export function setComposerText(text: string): void {
  fill({ text, attachments: [], editedMessageId: undefined })
  uiStore.getState().focusAI()
}

/** For a message that is to be written anew: all that went with it comes back. */
export function takeBackDraft(draft: Draft, editedMessageId?: string): void {
  fill({ ...draft, editedMessageId })
  uiStore.getState().focusAI()
}

/** Whoever empties the composer no longer means to replace a message. */
export function noteTypedText(text: string): void {
  composerStore.setState({ text })
  if (text === '') endEditing()
}

export function endEditing(): void {
  if (composerStore.getState().editedMessageId) composerStore.setState({ editedMessageId: undefined })
}

/** The typed text was only the search for it. */
export function addSkillToMessage(id: string): void {
  fill({ text: '', skillIds: [...new Set(composerStore.getState().skillIds).add(id)] })
}

export function removeSkillFromMessage(id: string): void {
  composerStore.setState(({ skillIds }) => ({ skillIds: skillIds.filter((other) => other !== id) }))
}

/** Each path once. */
export function addAttachment(attachment: ChatAttachment): void {
  const { attachments } = composerStore.getState()
  if (attachments.some(({ path }) => path === attachment.path)) return
  composerStore.setState({ attachments: [...attachments, attachment] })
}

/** What the input holds after an edit: a deleted chip takes its attachment with it, and an undo brings both back. */
export function noteAttachments(attachments: ChatAttachment[]): void {
  if (attachments.length !== composerStore.getState().attachments.length)
    composerStore.setState({ attachments })
}

export function removeAttachment(path: string): void {
  composerStore.setState(({ attachments }) => ({
    attachments: attachments.filter((other) => other.path !== path),
  }))
}

function fill(change: Partial<ComposerState>): void {
  composerStore.setState(({ fillCount }) => ({ ...change, fillCount: fillCount + 1 }))
}
