/** Texts from a user or a model as operands of a command line, where a leading dash would make them options. */
import { say } from '../../../base/say.ts'

/** A library or platform as the CLI takes it: `name` or `name@version`. Throws for a name that would be an option. */
export function withVersion(name: string, version?: string): string {
  if (name.startsWith('-')) throw new Error(say('arduinoCli.invalidName', { name }))
  return version ? `${name}@${version}` : name
}

/** The operands of a search: none for an empty one. */
export function searchOperands(query = ''): string[] {
  const words = query.replace(/^[\s-]+/, '')
  return words ? [words] : []
}
