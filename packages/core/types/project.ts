/** Projects as the core process describes them to the page. */

/** The content of `.pelorand.json`. */
export interface ProjectDescriptor {
  version: number
  projectType?: string
  framework?: string
  /** Id of the toolchain the project is bound to; "none" for a product. */
  toolchain?: string
}

export interface ProjectInfo {
  name: string
  path: string
  /** The main sketch file, or the empty text. */
  mainFile: string
  files: ProjectFileEntry[]
  defaultFqbn?: string
  defaultPort?: string
  defaultProfile?: string
  projectType: string
  pelorandConfig?: ProjectDescriptor
}

export interface ProjectFileEntry {
  name: string
  path: string
  relativePath: string
  size: number
  /** True only for entries that stand for empty folders. */
  isDir: boolean
  isLink?: boolean
}

/** One batch of changes that other programs made in the project's folder. */
export interface ProjectFsChange {
  /** Files or folders came or went. */
  structural: boolean
  changed: string[]
  removed: string[]
  /** Whether the project's own folder has been moved away or deleted; only the watcher knows. */
  isGone?: boolean
}

export interface ProjectTypeEntry {
  id: string
  title: string
  icon: string
  description: string
  scaffoldPreview: string[]
  pluginId: string | null
  pluginName?: string
  installed?: boolean
  active?: boolean
  capabilities?: unknown
  action?: 'install' | 'enable'
}

export interface ProjectTypeList {
  builtin: ProjectTypeEntry[]
  plugins: ProjectTypeEntry[]
  knownUninstalled: ProjectTypeEntry[]
}

export interface RecentProject {
  name: string
  path: string
}
