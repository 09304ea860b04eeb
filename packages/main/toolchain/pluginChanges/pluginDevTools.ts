/** The internal service `pluginDev`: a plugin is begun, checked and installed from a folder of the workspace. */

import { isAbsolute, join } from 'node:path'
import { type Fields, fieldsOf } from '@larkspan/core/json/jsonFields.ts'
import { isPluginId } from '@larkspan/core/plugins/validateManifest.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { PluginManifest } from '@larkspan/core/types/plugin.ts'
import { textOf } from '@larkspan/system/lookAround.ts'
import { makePathHelpers } from '@larkspan/system/makePathHelpers.ts'
import { writeStoredFile, writeStoredJson } from '@larkspan/system/writeStoredFile.ts'
import { say } from '../../base/say.ts'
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
    return `已生成插件骨架到 ${folder}（${MANIFEST_FILE}, ${README_FILE}）。用 write_file 完善 plugin.json（工具/命令/视图），完成后调 plugin_dev_validate 校验。`
  },

  validate(args, context) {
    const problems = problemsOf(resolveFolder(args, context))
    return problems.length > 0
      ? `manifest 有 ${problems.length} 处问题:${listed(problems)}`
      : 'manifest 合规，可安装'
  },

  async install(args, context) {
    const folder = resolveFolder(args, context)
    const problems = problemsOf(folder)
    if (problems.length > 0)
      throw new Error(`manifest 校验未通过（${problems.length} 处）:${listed(problems)}`)
    const { id, name, version } = await installFromDir(folder)
    return `已安装插件「${name}」v${version}（id: ${id}）。到「插件管理 → 已安装」启用即可使用。`
  },
} satisfies Record<string, InternalMethod>

function resolveFolder(args: ToolArgs, { scope, trusted }: ToolContext): string {
  const dir = textArg(args.dir).trim()
  if (!dir) throw new Error('需要 dir 参数（插件目录路径，相对工作区或绝对路径）')
  return trusted && isAbsolute(dir) ? dir : makePathHelpers(scope.workspacePath).resolvePath(dir)
}

function problemsOf(folder: string): string[] {
  const text = textOf(join(folder, MANIFEST_FILE))
  if (text === undefined) throw new Error(`目录里没有 plugin.json: ${folder}`)
  const manifest = parseManifest(text)
  return packageProblems(manifest, 'zh-CN', folder)
}

function parseManifest(text: string): Fields {
  try {
    return fieldsOf(JSON.parse(text.trimStart()))
  } catch (error) {
    throw new Error(`plugin.json 解析失败: ${errorText(error)}`)
  }
}

function skeleton(args: ToolArgs): PluginManifest {
  const given = (key: string) => textArg(args[key]).trim()
  const id = given('id').toLowerCase()
  if (!isPluginId(id))
    throw new Error(`id 须为 kebab-case（小写字母/数字/连字符，如 my-toolchain）: ${id || '(空)'}`)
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

const listed = (problems: string[]) => problems.map((problem) => `\n- ${problem}`).join('')
