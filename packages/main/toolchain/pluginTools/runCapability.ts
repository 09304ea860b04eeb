/** Compile, upload and the other things that the workbench asks of the project's toolchain without naming a tool. */

import { capabilityBinding } from '@larkspan/core/plugins/capabilities.ts'
import type { CapabilityParams, CapabilityResult } from '@larkspan/core/types/build.ts'
import type { CapabilityBinding, CapabilityId, PluginManifest } from '@larkspan/core/types/plugin.ts'
import { isFolder } from '@larkspan/system/lookAround.ts'
import { say } from '../../base/say.ts'
import { type ToolContext, textArg } from '../../base/tools/toolContext.ts'
import { resolveActiveToolchainId } from '../detection/resolve.ts'
import { pluginManager } from '../plugins/manager.ts'
import { isUpload, judgeAnswer, operationOf } from './judgeBuild.ts'
import { type BindingResult, refusal, runFlatBinding, untilCompiled } from './runBinding.ts'
import { withSelectorKeys } from './withSelectorKeys.ts'

/** The tool that serves a capability without a binding of its own, if that tool is an internal one. */
const CAPABILITY_FALLBACK_TOOLS: Partial<Record<CapabilityId, string>> = {
  compile: 'compile',
  upload: 'upload',
  'board-manage': 'board.search',
  'board-select': 'select_board',
  'library-manage': 'library.search',
  'platform-install': 'core.list',
}

/**
 * Adds the verdict `build` to the answer of a compile or an upload, also when `run` has refused or
 * was cancelled, so callers can rely on it there. A verdict that the binding gave itself wins over
 * one judged from the answer. `stdout` is dropped here and does not reach the caller.
 */
export async function runCapability(
  cap: CapabilityId,
  params: CapabilityParams,
  context: ToolContext,
): Promise<CapabilityResult> {
  const { stdout: _, build, ...answer } = await run(cap, params, context)
  const isBuild = cap === 'compile' || isUpload(cap)
  return isBuild ? { ...answer, build: build ?? judgeAnswer(answer, operationOf(cap)) } : answer
}

/**
 * Finds the project's toolchain, then the binding for the capability, and waits for a compile only
 * when both exist, so an undeclared upload is refused at once.
 */
async function run(
  cap: CapabilityId,
  params: CapabilityParams,
  context: ToolContext,
): Promise<BindingResult> {
  const path = textArg(params.projectPath)
  const pluginId = await resolveActiveToolchainId(path)
  const manifest = pluginId && pluginManager.getManifest(pluginId)
  // A path whose folder has gone gets its own message; an empty path, or a folder without a
  // toolchain, gets the general one.
  if (!manifest)
    return path && !isFolder(path)
      ? refusal('project.folderGone', { path })
      : refusal('capability.noToolchain')
  // What the plugin binds itself comes first; the fallback tool is looked up only when there is no
  // such binding.
  const binding = capabilityBinding(manifest, cap) ?? fallbackBinding(manifest, cap)
  if (!binding) return refusal('capability.undeclared', { pluginId, cap })

  // An upload follows its compile, which is answered when it has only begun in the terminal.
  if (isUpload(cap)) {
    // A wait that fails is treated like one that yields no exit code: both cancel the upload. A
    // compile that ended with 3 refuses it and names the 3; only 0 lets it go on.
    const code = await untilCompiled(context).catch(() => undefined)
    if (code === undefined) return { ok: false, cancelled: true }
    if (code !== 0) return refusal('capability.notBuilt', { code })
  }

  const label = say('capability.label', { cap })
  // A command line that is not marked `stream` loses its `streamChannel`, even if the manifest
  // names one. Bindings of other transports pass unchanged.
  return runFlatBinding(
    binding.transport === 'cli' && !binding.stream ? { ...binding, streamChannel: undefined } : binding,
    { pluginId, name: cap, label, args: withSelectorKeys(manifest, params), context },
  )
}

/**
 * Looks among the plugin's own tools for the one listed for the capability: `board-manage` is
 * served by `board.search`, if the plugin has it. A tool with another transport than `internal`
 * gives nothing, and the capability then counts as undeclared.
 */
function fallbackBinding({ tools }: PluginManifest, cap: CapabilityId): CapabilityBinding | undefined {
  const tool = tools?.find(({ name }) => name === CAPABILITY_FALLBACK_TOOLS[cap])
  return tool?.transport === 'internal'
    ? tool.internal && { ...tool.internal, transport: 'internal' }
    : undefined
}
