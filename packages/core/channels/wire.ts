/**
 * What travels over the one WebSocket between page and core. A message is a text frame of JSON; the bytes that it
 * holds go before it as binary frames, and what else JSON would lose (`undefined`, NaN) is written as a tag.
 */

export const CHANNELS_PATH = '/channels'

export interface PageRequest {
  id: number
  channel: string
  input: unknown
}

export type CoreMessage =
  /** The key that the page shows from now on; the one in its address is used up. */
  | { kind: 'key'; key: string }
  /** No other page holds the core any more: requests may be sent. A plugin's id in place of the `*` gives its views' origin. */
  | { kind: 'ready'; viewOrigins: string }
  | { kind: 'answer'; id: number; value: unknown }
  | { kind: 'failure'; id: number; message: string; code?: string }
  | { kind: 'event'; channel: string; values: unknown[] }
  /** Events of one channel that came thick and fast: a frame costs the page more than what it holds. */
  | { kind: 'events'; channel: string; payloads: unknown[] }

/** The codes with which the core closes a page's socket for good. After any other the page connects again. */
export const CLOSE_CODES = { displaced: 4001, otherPageUnsaved: 4002, ended: 4003 } as const

/** The channels that the desktop layer keeps for itself; no method of the bridge objects uses them. */
export const SHELL_CHANNELS = {
  /** Event with the address of the chooser to show, or with none when it is over. */
  chooser: 'shell:chooser',
  cancelChooser: 'shell:cancelChooser',
  /** Request for the path of the file that the page holds in the global variable `DROPPED_FILES`, by its number. */
  pathOfDropped: 'shell:pathOfDropped',
} as const
export const DROPPED_FILES = 'larkspanDroppedFiles'

export type Frame = string | Uint8Array

type Tag =
  | { $: 'undefined' }
  | { $: 'number'; text: string }
  | { $: 'bytes'; index: number }
  | { $: 'record'; entries: [string, unknown][] }

/** The frames of one message, in the order in which they are sent. */
export function toFrames(message: PageRequest | CoreMessage): Frame[] {
  const attachments: Uint8Array[] = []
  const text = JSON.stringify(pack(message, attachments))
  return [...attachments, text]
}

/** Makes the function that takes one socket's frames and calls back with each whole message. It throws on bad JSON. */
export function readFrames(onMessage: (message: unknown) => void): (frame: Frame) => void {
  const attachments: Uint8Array[] = []
  return (frame) => {
    if (typeof frame !== 'string') return void attachments.push(frame)
    const [message, bytes] = [JSON.parse(frame), attachments.splice(0)]
    // Most messages hold no tag, and rebuilding a long list, such as a build's errors, would cost the page frames.
    onMessage(frame.includes('"$":') ? unpack(message, bytes) : message)
  }
}

function pack(value: unknown, attachments: Uint8Array[]): unknown {
  if (value === undefined) return { $: 'undefined' }
  if (typeof value === 'number' && !Number.isFinite(value)) return { $: 'number', text: String(value) }
  if (typeof value !== 'object' || value === null || value instanceof Date) return value
  if (value instanceof ArrayBuffer) return pack(new Uint8Array(value), attachments)
  if (value instanceof Uint8Array) return { $: 'bytes', index: attachments.push(value) - 1 }
  if ('$' in value)
    return { $: 'record', entries: Object.entries(value).map((entry) => pack(entry, attachments)) }
  return mapItems(value, (item) => pack(item, attachments))
}

function unpack(value: unknown, attachments: Uint8Array[]): unknown {
  if (typeof value !== 'object' || value === null) return value
  const tag = '$' in value ? (value as Tag) : undefined
  if (tag?.$ === 'undefined') return undefined
  if (tag?.$ === 'number') return Number(tag.text)
  if (tag?.$ === 'bytes') return attachments[tag.index]
  if (tag?.entries)
    return Object.fromEntries(tag.entries.map(([key, item]) => [key, unpack(item, attachments)]))
  return mapItems(value, (item) => unpack(item, attachments))
}

/** Copied only where something in it changes: a project's listing has tens of thousands of values. */
function mapItems(value: object, map: (item: unknown) => unknown): unknown {
  let mapped = value as Record<string, unknown>
  for (const key in value) {
    const item = map(mapped[key])
    if (item === mapped[key]) continue
    if (mapped === value) mapped = (Array.isArray(value) ? [...value] : { ...value }) as typeof mapped
    mapped[key] = item
  }
  return mapped
}

/** Under this name the page keeps its key in `sessionStorage`. */
export const KEY_STORAGE = 'larkspan.key'
