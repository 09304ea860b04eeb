/** The `key=value` files of platforms and libraries, and the command lines (recipes) that are written in them. */
import { existsSync, readFileSync } from 'node:fs'

export type Properties = Map<string, string>

/** Values that stay what they are: a text is never split or expanded, and a list gives one argument an entry. */
export type Literals = Record<string, string | string[]>

const MAX_NESTING = 10

/** Reads files into one map, later ones winning; a missing file counts as empty. */
export function readProperties(...files: string[]): Properties {
  const text = files
    .filter((file) => existsSync(file))
    .map((file) => readFileSync(file, 'utf8'))
    .join('\n')
  const pairs = [...text.matchAll(/^[ \t]*([^#=\s]+)[ \t]*=(.*)/gm)].map(
    ([, key, value]) => [key!, value!.trim()] as const,
  )
  const ofThisSystem = pairs.filter(([key]) => key.endsWith('.linux'))
  return new Map([
    ...pairs,
    ...ofThisSystem.map(([key, value]) => [key.replace(/\.linux$/, ''), value] as const),
  ])
}

/** The entries whose keys begin with `prefix.`, without that beginning. */
export function subtree(properties: Properties, prefix: string): Properties {
  const beginning = `${prefix}.`
  const below: Properties = new Map()
  properties.forEach((value, key) => {
    if (key.startsWith(beginning)) below.set(key.slice(beginning.length), value)
  })
  return below
}

/** A recipe as program and arguments. The literals go in after the split, so no path or port can become an option. */
export function expandRecipe(key: string, properties: Properties, literals: Literals): string[] {
  let line = properties.get(key)
  if (!line) throw new Error(`${key} pattern is missing`)
  for (let depth = 0; depth < MAX_NESTING && line.includes('{'); depth++) {
    line = line.replace(/\{([\w.-]+)\}/g, (_, name: string) =>
      Object.hasOwn(literals, name) ? `\0${name}\0` : (properties.get(name) ?? ''),
    )
  }
  return splitWords(line).flatMap((word) => {
    const whole = /^\0([^\0]+)\0$/.exec(word)
    return whole
      ? literals[whole[1]!]!
      : word.replace(/\0([^\0]+)\0/g, (_, name: string) => String(literals[name]))
  })
}

/** Quotes count only round a whole word, so that `-DNAME="text"` keeps its own. */
function splitWords(line: string): string[] {
  return [...line.matchAll(/(["'])(.*?)\1(?=\s|$)|\S+/g)]
    .map(([word, , quoted]) => quoted ?? word)
    .filter(Boolean)
}
