/**
 * The words in which the table of channels is written. One line gives a channel, the parameters of the page's
 * method with their checks, and the type of the answer; the page's method, the handler's type and the check of
 * every incoming record are made from that line.
 */
import { named, type Read } from '../json/checks.ts'

/** A key of a request record with its check; a bare name is a key that reaches the handler as `unknown`. */
export type Field = string | readonly [name: string, read: Read<unknown>]

/**
 * For a request that works on the user's files: the page saves its edits before it asks. What rewrites files needs
 * that, and does not go out while an edit cannot be saved. What only starts work goes out all the same.
 */
export type SavedFiles = 'needs-saved-files' | 'prefers-saved-files'
type SavedFilesFor<Input> = SavedFiles | ((input: Input) => SavedFiles | undefined)

/** A request channel. `args`, `input` and `answer` exist only as types. */
export interface RequestChannel<
  Channel extends string = string,
  Args extends unknown[] = any,
  Input = any,
  Answer = any,
> {
  kind: 'request'
  channel: Channel
  /** Makes what is sent from the arguments of the page's method. */
  write: (...args: any[]) => unknown
  /** Checks what arrives; throws a message that names the key. */
  read: Read<any>
  savedFiles?: SavedFilesFor<any>
  args?: Args
  input?: Input
  answer?: Answer
}

/** An event channel. `shape` turns what was sent into what the page's callback gets. */
export interface EventChannel<Channel extends string = string, Payload = any> {
  kind: 'event'
  channel: Channel
  shape: (payload: any) => unknown
  /** The page hears it also when a lost connection is back. */
  mayBeMissed?: true
  payload?: Payload
}

/** A request whose method takes positional parameters and sends them as one record; what is left out is absent. */
export const request = <const Channel extends string, const Fields extends readonly Field[]>(
  channel: Channel,
  ...fields: Fields
) => ({
  gives: <Answer>(
    savedFiles?: SavedFilesFor<InputRecord<Fields>>,
  ): RequestChannel<Channel, Shorter<Values<Fields>>, InputRecord<Fields>, Answer> => ({
    kind: 'request',
    channel,
    savedFiles,
    write: (...args) => {
      const given = fields
        .map((field, index) => [nameOf(field), args[index]])
        .filter(([, value]) => value !== undefined)
      return fields.length === 0 ? undefined : Object.fromEntries(given)
    },
    read: (input) => {
      const values = (input ?? {}) as Record<string, unknown>
      return Object.fromEntries(fields.map((field) => [nameOf(field), readField(field, values)]))
    },
  }),
})

/** A request whose method sends its single argument as it is. */
export const requestWith = <const Channel extends string, Input>(channel: Channel, read: Read<Input>) => ({
  gives: <Answer>(
    savedFiles?: SavedFilesFor<Input>,
  ): RequestChannel<Channel, Shorter<[Input]>, Input, Answer> => ({
    kind: 'request',
    channel,
    savedFiles,
    write: (value) => value,
    read,
  }),
})

/** A request whose method is no plain list of parameters: `write` makes the record from them, `read` checks it. */
export const requestBy = <const Channel extends string, Args extends unknown[], Input>(
  channel: Channel,
  read: Read<Input>,
  write: (...args: Args) => NoInfer<Input>,
) => ({
  gives: <Answer>(savedFiles?: SavedFilesFor<Input>): RequestChannel<Channel, Args, Input, Answer> => ({
    kind: 'request',
    channel,
    savedFiles,
    write,
    read,
  }),
})

/** An event whose payload reaches the callback as it was sent. */
export const event = <Payload>(): (<const Channel extends string>(
  channel: Channel,
) => EventChannel<Channel, Payload>) => {
  return (channel) => ({ kind: 'event', channel, shape: (payload) => payload })
}

/** An event that only says that something happened; its callback gets nothing. */
export const signal = <const Channel extends string>(channel: Channel): EventChannel<Channel, undefined> => ({
  kind: 'event',
  channel,
  shape: () => undefined,
})

/** A signal to read something anew. Whoever was out of reach may have missed it, and hears it then. */
export const changeSignal = <const Channel extends string>(
  channel: Channel,
): EventChannel<Channel, undefined> => ({ ...signal(channel), mayBeMissed: true })

/** An event whose payload may be missing or in need of tidying before the callback gets it. */
export const shapedEvent = <const Channel extends string, Payload>(
  channel: Channel,
  shape: (payload: any) => Payload,
): EventChannel<Channel, Payload> => ({ kind: 'event', channel, shape })

/** Checks a request against its line of the table; the error names the channel and the key. */
export function readInput({ channel, read }: RequestChannel, input: unknown): unknown {
  return named(channel, read)(input)
}

const nameOf = (field: Field): string => (typeof field === 'string' ? field : field[0])

function readField(field: Field, values: Record<string, unknown>): unknown {
  return typeof field === 'string' ? values[field] : named(...field)(values[field[0]])
}

export type Namespace = Record<string, RequestChannel | EventChannel>
export type Table = Record<string, Namespace>

/** What the page calls: a method for each request, a subscription for each event. */
export type Methods<Family> = {
  [Name in keyof Family]: Family[Name] extends RequestChannel<string, infer Args, any, infer Answer>
    ? (...args: Args) => Promise<Answer>
    : Family[Name] extends EventChannel<string, infer Payload>
      ? (callback: [Payload] extends [undefined] ? () => void : (payload: Payload) => void) => () => void
      : never
}

type Lines<T extends Table> = { [Name in keyof T]: T[Name][keyof T[Name]] }[keyof T]

/** The handlers that a table needs, one for each request channel: `Handlers<{ project: typeof project }>`. */
export type Handlers<T extends Table> = {
  [Line in Lines<T> as Line extends RequestChannel<infer Channel, any, any, any>
    ? Channel
    : never]: Line extends RequestChannel<string, any, infer Input, infer Answer>
    ? (input: Input) => Answer | Promise<Answer>
    : never
}

/** The payload of each event channel of a table, by its name. */
export type Events<T extends Table> = {
  [Line in Lines<T> as Line extends EventChannel<infer Channel, any>
    ? Channel
    : never]: Line extends EventChannel<string, infer Payload> ? Payload : never
}

type ValueOf<F extends Field> = F extends readonly [string, Read<infer Value>] ? Value : unknown
type NameOf<F extends Field> = F extends readonly [infer Name extends string, any]
  ? Name
  : F extends string
    ? F
    : never
type Values<Fields extends readonly Field[]> = { -readonly [Index in keyof Fields]: ValueOf<Fields[Index]> }
type InputRecord<Fields extends readonly Field[]> = { [F in Fields[number] as NameOf<F>]: ValueOf<F> }
/** Parameters at the end that may be `undefined` may be left out. */
type Shorter<Args extends unknown[]> = Args extends [...infer Rest, infer Last]
  ? undefined extends Last
    ? Args | Shorter<Rest>
    : Args
  : Args
