/**
 * What the editable input holds: text, and a chip for each attachment. A chip stands between two zero-width spaces,
 * so that the caret has a place on either side. Neither counts as text.
 */
import type { ChatAttachment } from '@larkspan/core/types/conversation.ts'
import { t } from '../../../base/i18n/text.ts'
import { removeAttachment } from './composerStore.ts'

const SPACER = '\u200B'
const CHIP = '[data-attach-path]'
/** An undo puts the same element back. */
const attachmentOf = new WeakMap<HTMLElement, ChatAttachment>()

export function composerPlainText(input: HTMLElement): string {
  const copy = input.cloneNode(true) as HTMLElement
  for (const chip of chipsOf(copy)) chip.remove()
  // The browser keeps a last break in an emptied line, only to give it a height.
  for (const lineBreak of copy.querySelectorAll('br'))
    lineBreak.replaceWith(lineBreak.nextSibling ? '\n' : '')
  return copy.textContent.replaceAll(SPACER, '')
}

export const attachmentsIn = (input: HTMLElement): ChatAttachment[] =>
  chipsOf(input).flatMap((chip) => attachmentOf.get(chip) ?? [])

/** Removes the chips of what is no longer attached, and appends those that are missing. */
export function showChips(input: HTMLElement, attachments: ChatAttachment[]): void {
  for (const chip of chipsOf(input)) {
    if (attachments.some(({ path }) => path === chip.dataset.attachPath)) continue
    for (const beside of [chip.previousSibling, chip.nextSibling])
      if (beside?.textContent === SPACER) beside.remove()
    chip.remove()
  }
  const shown = attachmentsIn(input).map(({ path }) => path)
  const missing = attachments.filter(({ path }) => !shown.includes(path))
  if (missing.length > 0) dropLastBreak(input)
  for (const attachment of missing) input.append(SPACER, makeAttachmentChip(attachment), SPACER)
  if (missing.length > 0 && document.activeElement === input) placeCaret(input)
}

/** The browser keeps one to give an empty last line its height. With a chip behind it, it would be a line of its own. */
function dropLastBreak({ lastChild }: HTMLElement): void {
  if (lastChild instanceof HTMLBRElement) lastChild.remove()
  else if (lastChild instanceof Text && lastChild.data.endsWith('\n'))
    lastChild.deleteData(lastChild.length - 1, 1)
}

/** At `range` if that still lies in the input, else at the end. */
export function placeCaret(input: HTMLElement, range?: Range): void {
  const selection = getSelection()!
  if (range && input.contains(range.commonAncestorContainer)) {
    selection.setBaseAndExtent(range.startContainer, range.startOffset, range.endContainer, range.endOffset)
  } else selection.collapse(input, input.childNodes.length)
}

/** Keeps a caret or selection that lies in the input; otherwise the caret goes to the end. */
export function focusAtCaret(input: HTMLElement): void {
  const selection = getSelection()!
  const range = selection.rangeCount > 0 ? selection.getRangeAt(0).cloneRange() : undefined
  input.focus()
  placeCaret(input, range)
}

/** Types a text over the last characters, so that it can be undone like typing. It never takes a chip with it. */
export function replaceEnd(input: HTMLElement, length: number, text: string): void {
  const range = new Range()
  const characters = textNodesOf(input).flatMap((node) =>
    node.data.split('').flatMap((character, offset) => (character === SPACER ? [] : { node, offset })),
  )
  const [first, last] = [characters.at(-length), characters.at(-1)]
  if (!first || !last) return
  range.setStart(first.node, first.offset)
  range.setEnd(last.node, last.offset + 1)
  if (range.cloneContents().querySelector(CHIP)) return
  input.focus()
  placeCaret(input, range)
  document.execCommand('insertText', false, text)
}

const chipsOf = (input: HTMLElement) => [...input.querySelectorAll<HTMLElement>(CHIP)]

function textNodesOf(node: Node): Text[] {
  if (node instanceof Text) return [node]
  return node instanceof Element && node.matches(CHIP) ? [] : [...node.childNodes].flatMap(textNodesOf)
}

function makeAttachmentChip(attachment: ChatAttachment): HTMLElement {
  const { path, name } = attachment
  const chip = Object.assign(document.createElement('span'), {
    className: 'chat-chip',
    contentEditable: 'false',
    title: path,
  })
  const remove = Object.assign(document.createElement('button'), {
    type: 'button',
    textContent: '×',
    ariaLabel: t('ai.attach.remove'),
  })
  remove.addEventListener('click', () => removeAttachment(path))
  chip.dataset.attachPath = path
  attachmentOf.set(chip, attachment)
  // The browser would put the caret into the chip, where nothing can be typed.
  chip.addEventListener('mousedown', (event) => {
    if (event.target === remove) return
    event.preventDefault()
    const input = chip.parentElement!
    input.focus()
    placeCaret(input)
  })
  chip.append(Object.assign(document.createElement('span'), { textContent: name }), remove)
  return chip
}
