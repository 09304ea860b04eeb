/** The internal service `pluginDev`: a plugin is begun, checked and installed from a folder of the workspace. */

import { isAbsolute, join } from 'node:path'
import { type Fields, fieldsOf } from '@larkspan/core/json/jsonFields.ts'
import { isPluginId, validateManifest } from '@larkspan/core/plugins/validateManifest.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { PluginManifest } from '@larkspan/core/types/plugin.ts'
import { textOf } from '@larkspan/system/lookAround.ts'
import { makePathHelpers } from '@larkspan/system/makePathHelpers.ts'
import { writeStoredFile, writeStoredJson } from '@larkspan/system/writeStoredFile.ts'
import { appLanguage, say } from '../../base/say.ts'
import {
  type InternalMethod,
  type ToolArgs,
  type ToolContext,
  textArg,
} from '../../base/tools/toolContext.ts'
import { MANIFEST_FILE } from '../plugins/readManifest.ts'
import { installFromDir } from './install.ts'
import { packageProblems } from './packageProblems.ts'

const README_FILE = 'README.md'

export const pluginDevTools = {
  scaffold(args, context) {
    const folder = resolveFolder(args, context)
    const manifest = skeleton(args)
    // Either name may be a link that leads out of the folder.
    const { resolvePath } = makePathHelpers(folder)
    const [manifestPath, readmePath] = [resolvePath(MANIFEST_FILE), resolvePath(README_FILE)]
    writeStoredJson(manifestPath, manifest)
    writeStoredFile(readmePath, readmeOf(manifest))
    return say('pluginDev.begun', { folder, files: `${MANIFEST_FILE}, ${README_FILE}` })
  },

  validate(args, context) {
    const folder = resolveFolder(args, context)
    const problems = packageProblems(manifestIn(folder), appLanguage(), folder)
    return problems.length > 0 ? listed('pluginDev.problems', problems) : say('pluginDev.sound')
  },

  async install(args, context) {
    const folder = resolveFolder(args, context)
    const manifest = manifestIn(folder)
    const problems = packageProblems(manifest, appLanguage(), folder)
    if (validateManifest(manifest, appLanguage()).length > 0)
      throw new Error(listed('pluginDev.refused', problems))
    const { id, name, version } = await installFromDir(folder)
    const installed = say('pluginDev.installed', { id, name, version })
    return problems.length > 0 ? `${installed}\n${listed('pluginDev.problems', problems)}` : installed
  },
} satisfies Record<string, InternalMethod>

function resolveFolder(args: ToolArgs, { scope, trusted }: ToolContext): string {
  const dir = textArg(args.dir).trim()
  if (!dir) throw new Error(say('pluginDev.noFolder'))
  return trusted && isAbsolute(dir) ? dir : makePathHelpers(scope.workspacePath).resolvePath(dir)
}

function manifestIn(folder: string): Fields {
  const text = textOf(join(folder, MANIFEST_FILE))
  if (text === undefined) throw new Error(say('pluginDev.noManifest', { folder }))
  try {
    return fieldsOf(JSON.parse(text.trimStart()))
  } catch (error) {
    throw new Error(say('pluginDev.notJson', { error: errorText(error) }))
  }
}

function skeleton(args: ToolArgs): PluginManifest {
  const given = (key: string) => textArg(args[key]).trim()
  const id = given('id').toLowerCase()
  if (!isPluginId(id)) throw new Error(say('pluginDev.badId', { id: id || say('pluginDev.emptyId') }))
  const name = given('name') || id
  return {
    id,
    name,
    version: '0.1.0',
    developer: given('developer'),
    icon: given('icon') || 'wrench',
    description: given('description'),
    tools: [
      {
        name: 'my_tool',
        description: say('newPlugin.tool'),
        parameters: { type: 'object', properties: {} },
        transport: 'cli',
        cli: { command: ['echo', `hello from ${name}`], timeoutMs: 30_000 },
      },
    ],
  }
}

const readmeOf = ({ name, description }: PluginManifest): string =>
  say('newPlugin.readme', { name, description: description || say('newPlugin.description') })

const listed = (heading: 'pluginDev.problems' | 'pluginDev.refused', problems: string[]) =>
  [say(heading, { count: problems.length }), ...problems.map((problem) => `- ${problem}`)].join('\n')
