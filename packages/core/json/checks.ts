/** Small checks for values that come from outside. Each gives the value its type, and they nest. */
import { errorText } from '../result.ts'
import { isRecord } from './isRecord.ts'

/** Reads one value that came from outside, or throws a message that names what was expected. */
export type Read<T> = (value: unknown) => T

export const text: Read<string> = expecting('a text', (value) => typeof value === 'string')
export const number: Read<number> = expecting('a number', Number.isFinite)
export const flag: Read<boolean> = expecting('true or false', (value) => typeof value === 'boolean')
export const bytes: Read<Uint8Array> = expecting('bytes', (value) => value instanceof Uint8Array)
export const record: Read<Record<string, unknown>> = expecting('a record', isRecord)
/** Lets everything through; whoever wants to use the value must still read it. */
export const anything: Read<unknown> = (value) => value

export function oneOf<const Choices extends readonly unknown[]>(...choices: Choices): Read<Choices[number]> {
  return expecting(`one of ${choices.join(', ')}`, (value) => choices.includes(value))
}

export function maybe<T>(inner: Read<T>): Read<T | undefined> {
  return (value) => (value === undefined || value === null ? undefined : inner(value))
}

/** Never throws: what fails the check is `fallback`. */
export function orElse<T, const Fallback>(inner: Read<T>, fallback: Fallback): Read<T | Fallback> {
  return (value) => {
    try {
      return inner(value)
    } catch {
      return fallback
    }
  }
}

export function list<T>(inner: Read<T>): Read<T[]> {
  return (value) => {
    if (!Array.isArray(value)) throw new Error('expected a list')
    return value.map((entry) => inner(entry))
  }
}

/** A list without the entries that fail their check. */
export function soundEntries<T>(inner: Read<T>): Read<T[]> {
  return (value) => list(orElse(inner, undefined))(value).filter((entry) => entry !== undefined)
}

/** A record under any keys, without the values that fail their check. */
export function recordOf<T>(inner: Read<T>): Read<Record<string, T>> {
  return (value) => {
    const read = Object.entries(record(value)).map(([key, entry]) => [key, orElse(inner, undefined)(entry)])
    return Object.fromEntries(read.filter(([, entry]) => entry !== undefined))
  }
}

/** A record with these keys and no others. A key whose check lets `undefined` through may be absent. */
export function fields<Checks extends Record<string, Read<unknown>>>(checks: Checks): Read<Checked<Checks>> {
  return (value) => {
    const given = record(value)
    const read = Object.entries(checks).map(([key, check]) => [key, named(key, check)(given[key])])
    return Object.fromEntries(read.filter(([, inner]) => inner !== undefined))
  }
}

/** The same check, whose message begins with the name. */
export function named<T>(name: string, inner: Read<T>): Read<T> {
  return (value) => {
    try {
      return inner(value)
    } catch (error) {
      throw new Error(`${name}: ${errorText(error)}`)
    }
  }
}

export function expecting<T>(what: string, holds: (value: unknown) => boolean): Read<T> {
  return (value) => {
    if (!holds(value)) throw new Error(`expected ${what}`)
    return value as T
  }
}

type OptionalKeys<Checks extends Record<string, Read<unknown>>> = {
  [Key in keyof Checks]: undefined extends ReturnType<Checks[Key]> ? Key : never
}[keyof Checks]

type Checked<Checks extends Record<string, Read<unknown>>> = {
  [Key in Exclude<keyof Checks, OptionalKeys<Checks>>]: ReturnType<Checks[Key]>
} & { [Key in OptionalKeys<Checks>]?: ReturnType<Checks[Key]> }
