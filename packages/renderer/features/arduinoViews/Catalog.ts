/** What the libraries and the platforms have in common: things with versions that are searched, installed and removed. */
import type { LibraryLosses } from '@larkspan/core/types/arduino.ts'
import type { ReactNode } from 'react'

export interface CatalogItem {
  id: string
  name: string
  /** The author, or a platform's id. */
  byline: string
  description: string
  website?: string
  /** Its version, which is empty for a library made by hand; nothing when it is not installed. */
  installed?: string
  versions: string[]
}

export type Job =
  | { kind: 'installing'; percent?: number; line?: string }
  | { kind: 'removing' }
  | { kind: 'failed'; error: string }
  /** The installation waits for the user to agree. */
  | { kind: 'asking'; version: string; losses: LibraryLosses }

export const isUnderWay = (job: Job): job is Extract<Job, { kind: 'installing' | 'removing' }> =>
  job.kind === 'installing' || job.kind === 'removing'

export interface Catalog {
  kind: 'libraries' | 'platforms'
  icon: ReactNode
  search(query: string): Promise<CatalogItem[]>
  listInstalled(): Promise<CatalogItem[]>
  renewIndex(): Promise<unknown>
  /** Fetches the lists that are missing, and names the addresses that gave none. */
  fetchIndexes?(): Promise<{ hasArrived: boolean; missing: string[] }>
  /** By a removal. */
  findLosses?(id: string): Promise<LibraryLosses>
  /** Answers what the user would lose, in place of installing, unless they have agreed. */
  install(id: string, version: string, isAgreed: boolean): Promise<LibraryLosses | undefined>
  /** Ends an installation, which then fails. */
  cancel(id: string): Promise<unknown>
  remove(id: string): Promise<unknown>
  /** Reports every install, also one that was begun before this page opened; without a job, that it has ended well. */
  watchInstalls(report: (id: string, job?: Job) => void): void
}

/** Newest first, each once; a release comes before its own pre-releases. */
export function newestFirst(versions: string[]): string[] {
  const sortKey = (version: string) => (version.includes('-') ? version : `${version}-zzz`)
  return [...new Set(versions)]
    .filter(Boolean)
    .sort((a, b) => sortKey(b).localeCompare(sortKey(a), 'en', { numeric: true }))
}
