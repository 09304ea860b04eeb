/** Boards, libraries and platforms as the Arduino services describe them to the page. */

export interface BoardName {
  name: string
  fqbn: string
  /** As `vendor:arch`. A board whose platform is not installed has no id yet, only this. */
  platformId?: string
}

export interface ConnectedBoard extends BoardName {
  port: {
    address: string
    protocol: string
    label: string
    upload: boolean
    monitor: boolean
    boardName?: string
    fqbn?: string
  }
  vid?: string
  pid?: string
}

export interface BoardDetails extends BoardName {
  programmer?: string
  platform?: string
  configOptions: BoardOption[]
  mcu?: string
  /** Bytes, as the platform states them. */
  flash?: string
  ram?: string
  /** The clock, as the compiler is told it: `16000000L`. */
  fcpu?: string
}

export interface BoardOption {
  name: string
  label: string
  values: { name: string; label: string; selected: boolean }[]
  selected: string
}

export interface LibraryInfo {
  name: string
  author: string
  description: string
  installedVersion: string
  latestVersion: string
  /** Oldest first. Only a search tells them. */
  availableVersions: string[]
  category: string
  dependencies: unknown[]
  examples: unknown[]
  license: string
  website: string
  /** Where it is installed. */
  folder: string
}

/** The libraries whose folders a change would delete, though the user loses something with them. */
export interface LibraryLosses {
  /** They hold files that were added or changed there. */
  work: string[]
  /** No catalogue can bring them back. */
  foreign: string[]
}

export interface LibraryInstallProgress {
  name: string
  stage: 'downloading' | 'installing' | 'complete' | 'reset' | 'error'
  percent: number
  message?: string
  /** Empty when the user has ended it. */
  error?: string
}

/** A line of the installer's output, with `type`; or a step of its progress, with `percent`. */
export interface PlatformInstallProgress {
  id: string
  line: string
  type?: 'stdout' | 'stderr'
  percent?: number
}

export interface PlatformInfo {
  id: string
  name: string
  installed: string
  latest: string
  architectures: string[]
}

export interface PlatformRelease extends PlatformInfo {
  /** By version, as the CLI describes them. */
  releases: Record<string, unknown> | null
}
