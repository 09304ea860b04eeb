/** Notes in the inbox, for whoever has something to tell while nobody may be watching. They wait until it is open. */

export interface InboxNote {
  title: string
  body: string
}

const waiting: InboxNote[] = []
let file: ((note: InboxNote) => void) | undefined

export function noteInInbox(note: InboxNote): void {
  if (file) file(note)
  else waiting.push(note)
}

/** Sets where the notes go; nothing closes the inbox again. */
export function openInbox(fileNote: (note: InboxNote) => void): void {
  file = fileNote
  for (const note of waiting.splice(0)) fileNote(note)
}

export function closeInbox(): void {
  file = undefined
}
