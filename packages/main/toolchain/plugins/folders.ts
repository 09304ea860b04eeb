/** Where installed plugins and the programs they depend on lie. */
import { join } from 'node:path'
import { getUserDataPath } from '../../base/folders.ts'

/** Shared by all plugins. It lies among their folders, so no plugin may have this id. */
export const DEPENDENCY_FOLDER_NAME = 'bin'

export const pluginsFolder = (): string => join(getUserDataPath(), 'plugins')
export const pluginFolder = (id: string): string => join(pluginsFolder(), id)
export const dependencyPath = (name: string): string => join(pluginsFolder(), DEPENDENCY_FOLDER_NAME, name)
