/** Tools for managing what a user does not have only take room in the model's window. */
import type { SessionToolFacts } from '../../../base/tools/AgentTool.ts'

/** Whoever has extended the program once, or works with hardware, may want to add more. */
export function mayWantExtensions({
  hasMcpServers,
  hasPlugins,
  hasSkills,
  isEmbedded,
}: SessionToolFacts): boolean {
  return [hasMcpServers, hasPlugins, hasSkills, isEmbedded].some((fact) => fact !== false)
}
