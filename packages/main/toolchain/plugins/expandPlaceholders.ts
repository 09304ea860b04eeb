/** The placeholders in plugins' command lines: a name in braces, such as `{settings.toolchain.path}` or `{bin:openocd}`. */
import { mapValues } from '@larkspan/core/json/mapValues.ts'

/** The value of a name, or nothing when it has none. */
export type PlaceholderValues = (name: string) => string | undefined

const PLACEHOLDER = /\{(\w+(?:\.\w+)*|bin:[\w.-]+)\}/g

/**
 * Fills in one pass, so braces in a value are plain text. A placeholder without a value stays as it is written.
 * A manifest may give a number, such as a baud rate, where a text is meant.
 */
export const expandPlaceholders = (text: string | number, values: PlaceholderValues): string =>
  String(text).replace(PLACEHOLDER, (placeholder, name) => values(name) ?? placeholder)

/** The first of the texts that holds a placeholder without a value, filled as far as it can be. */
export function findUnresolved(texts: readonly string[], values: PlaceholderValues): string | undefined {
  const unresolved = texts
    .map(String)
    .find((text) => [...text.matchAll(PLACEHOLDER)].some(([, name = '']) => values(name) === undefined))
  return unresolved && expandPlaceholders(unresolved, values)
}

export const expandEnv = (
  env: Record<string, string> | undefined,
  expand: (text: string) => string,
): Record<string, string> => mapValues(env ?? {}, (value) => expand(String(value)))
