/** Long-term memory. The files are the only truth. Listing never fails; a change throws what the disk says. */
import { rmSync } from 'node:fs'
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import type { MemoryEntry } from '@larkspan/core/types/memory.ts'
import {
  indexCellText,
  type MemoryIndexEntry,
  memoryDirFingerprint,
  memoryPath,
  readIndex,
  readIndexStrict,
  readMemoryFile,
  readMemoryType,
  writeIndex,
  writeMemoryFile,
} from './memoryFiles.ts'
import { freeSlugFor, isSameTitle } from './memoryNames.ts'

/** How long an edit by hand may stay unnoticed. */
const FINGERPRINT_TTL_MS = 2000

let cache: { memories: MemoryEntry[]; fingerprint: string; checkedAt: number } | undefined

export interface NewMemory {
  name: string
  description: string
  content: string
  /** Anything but one of the four types is stored as "reference". */
  type?: unknown
}

/** Replaces the memory of the same title, and puts it first. */
export function rememberMemory(memory: NewMemory): Omit<MemoryEntry, 'content' | 'mtimeMs'> {
  const [title, description, content] = [memory.name.trim(), memory.description.trim(), memory.content.trim()]
  if (!title) throw new Error(agentText('memory.noName'))
  if (!content) throw new Error(agentText('memory.noText'))
  const index = readIndexStrict()
  const slug =
    findByTitle(index, title)?.slug ??
    freeSlugFor(
      title,
      index.map((entry) => entry.slug),
    )
  const stored = { slug, title, description, type: readMemoryType(memory.type) }
  cache = undefined
  writeMemoryFile({ ...stored, content })
  writeIndex([{ ...stored, description: description || stored.type }, ...without(index, slug)])
  return stored
}

/** False when no memory has that name. */
export function forgetMemory(name: string): boolean {
  const entry = findByName(readIndexStrict(), name)
  return entry !== undefined && forgetMemoryBySlug(entry.slug)
}

/** The whole text; nothing when no memory has that name. */
export function readMemory(name: string): string | undefined {
  const entry = findByName(readIndex(), name)
  return entry && readMemoryFile(entry).content
}

export function forgetMemoryBySlug(slug: string): boolean {
  const index = readIndexStrict()
  if (!index.some((entry) => entry.slug === slug)) return false
  cache = undefined
  rmSync(memoryPath(slug), { force: true })
  writeIndex(without(index, slug))
  return true
}

/** The index as the model reads it. */
export function listMemories(): string {
  const lines = readIndex().map(
    ({ title, description }, index) => `${index + 1}. ${title} — ${description || '(reference)'}`,
  )
  return lines.join('\n') || agentText('memory.none')
}

/** Newest first. */
export const listMemoriesWithContent = (): MemoryEntry[] => readIndex().map(readMemoryFile)

/** The same for every prompt: the files are read again only when they have changed. */
export function cachedMemories(): readonly MemoryEntry[] {
  if (cache && Date.now() - cache.checkedAt < FINGERPRINT_TTL_MS) return cache.memories
  const fingerprint = memoryDirFingerprint()
  const memories = cache?.fingerprint === fingerprint ? cache.memories : listMemoriesWithContent()
  cache = { memories, fingerprint, checkedAt: Date.now() }
  return memories
}

/** By the title, the slug or, as the answer of `remember` names it, the file. */
function findByName(index: MemoryIndexEntry[], name: string): MemoryIndexEntry | undefined {
  const wanted = name.trim()
  return findByTitle(index, wanted) ?? index.find(({ slug }) => slug === wanted.replace(/\.md$/, ''))
}

function findByTitle(index: MemoryIndexEntry[], name: string): MemoryIndexEntry | undefined {
  const title = indexCellText(name)
  return (
    index.find((entry) => indexCellText(entry.title) === title) ??
    index.find((entry) => isSameTitle(entry.title, title))
  )
}

const without = (index: MemoryIndexEntry[], slug: string) => index.filter((entry) => entry.slug !== slug)
