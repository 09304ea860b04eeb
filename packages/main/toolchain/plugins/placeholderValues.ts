/** Where placeholders get their values: the plugin's settings, the environment, a call's arguments, and its scope. */
import { basename, delimiter } from 'node:path'
import { firstText } from '@larkspan/core/json/jsonFields.ts'
import { resolveDefaultArtifact } from '@larkspan/engine/sketch/defaultArtifact.ts'
import { getAllExtra } from '../../base/settings/store.ts'
import { type ToolArgs, type ToolScope, textArg } from '../../base/tools/toolContext.ts'
import type { PlaceholderValues } from './expandPlaceholders.ts'
import { pluginManager } from './manager.ts'
import { resolveNodeBin, unpackedDependency } from './placeholders.ts'
import { dotGetSettings } from './settings.ts'

/** The families of the program's own settings that plugins may read; the rest holds the user's keys. */
const CONFIG_FAMILIES = ['espIdf']

/** Each value is read when it is asked for. An empty text counts as no value. */
export function placeholderValues(
  pluginId: string,
  args: ToolArgs = {},
  scope?: ToolScope,
): PlaceholderValues {
  return (name) => firstText(findValue(name, pluginId, args, scope)) || undefined
}

function findValue(name: string, pluginId: string, args: ToolArgs, scope?: ToolScope): unknown {
  const [, family, key = ''] = /^(settings|config|env)\.(.+)/.exec(name) ?? []
  if (family === 'settings') return dotGetSettings(pluginId, key)
  if (family === 'config') return CONFIG_FAMILIES.includes(key.split('.')[0]!) && getAllExtra()[key]
  if (family === 'env') return process.env[key]
  // No argument may stand in for these: a model would choose the program that a harmless tool runs.
  if (name === 'pluginDir') return pluginManager.getPluginDir(pluginId)?.replaceAll('\\', '/')
  if (name === 'nodeBin') return resolveNodeBin(pluginId)
  if (name.startsWith('bin:')) return unpackedDependency(name.slice('bin:'.length), pluginId)
  if (name === 'pathSeparator') return delimiter
  if (Object.hasOwn(args, name) && args[name] !== undefined && args[name] !== null) return textArg(args[name])

  const projectPath = scope?.projectPath || scope?.workspacePath
  switch (name) {
    case 'defaultPort':
      return textArg(args.port) || scope?.port
    case 'defaultFQBN':
    case 'board':
      return textArg(args.fqbn) || scope?.fqbn
    case 'projectPath':
      return projectPath
    case 'project':
      return projectPath && basename(projectPath).replace(/^\.\.?$/, '')
    case 'defaultArtifact':
      return projectPath && resolveDefaultArtifact(projectPath)
    default:
      return undefined
  }
}
