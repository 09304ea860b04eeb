/** What a command of the command line is made of. */
import type { ParseArgsOptionsConfig } from 'node:util'

export interface Command {
  /** Any other flag is refused. */
  flags?: ParseArgsOptionsConfig
  operands: [least: number, most: number]
  /** A record that it returns is printed as JSON; what it throws is the run's failure. */
  run(call: Call): unknown
}

export interface Call {
  operands: string[]
  has(flag: string): boolean
  value(flag: string): string | undefined
  /** Prints a line for people; silent under `--json`. */
  print(line: string): void
}

/** The Arduino CLI writes a list without entries as null. */
export const listOrNull = <T>(list: T[]): T[] | null => (list.length > 0 ? list : null)

/** Reads `NAME` or `NAME@VERSION`. */
export function splitVersion(item: string): [name: string, version: string] {
  const match = /^([^@]+)(?:@(.+))?$/.exec(item)
  if (!match) throw new Error(`Invalid argument passed: invalid item ${item}`)
  return [match[1]!, match[2] ?? '']
}
