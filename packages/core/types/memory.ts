/** What the agent remembers from chat to chat. */

/** A preference, a correction, a fact about one project, material to look things up in. */
export const MEMORY_TYPES = ['user', 'feedback', 'project', 'reference'] as const
export type MemoryType = (typeof MEMORY_TYPES)[number]

export interface MemoryEntry {
  /** The name of its file, without the extension. */
  slug: string
  title: string
  description: string
  content: string
  type: MemoryType
  /** 0 when the file is gone. */
  mtimeMs: number
}
