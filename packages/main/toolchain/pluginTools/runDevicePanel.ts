/** Fills a toolchain plugin's device panel: the choices of its selectors and the options of the chosen board. */

import { devicePanelOf } from '@larkspan/core/plugins/devicePanelOf.ts'
import type { Result } from '@larkspan/core/result.ts'
import type { CapabilityResult, DeviceItem, DeviceOption } from '@larkspan/core/types/build.ts'
import type { CapabilityBinding, DevicePanel } from '@larkspan/core/types/plugin.ts'
import { say } from '../../base/say.ts'
import type { ToolArgs, ToolContext } from '../../base/tools/toolContext.ts'
import { resolveActiveToolchainId } from '../detection/resolve.ts'
import { pluginManager } from '../plugins/manager.ts'
import { runFlatBinding } from './runBinding.ts'
import { parseStructuredItems, parseStructuredOptions } from './structuredAnswers.ts'

/** The panel of the plugin that is named, else that of the project's toolchain. */
export interface PanelRequest {
  /**
   * An empty id counts as none, and the project's toolchain is used.
   */
  pluginId?: string
  projectPath?: string
}

interface Panel {
  pluginId: string
  panel: DevicePanel
}

/**
 * Asks the source of one selector for its choices. The selector is found by its `id`, not by its
 * `key`, and only the text of a successful answer is parsed into items.
 */
export async function listDeviceItems(
  { selectorId, query = '', ...request }: PanelRequest & { selectorId?: string; query?: string },
  context: ToolContext,
): Promise<Result<{ items: DeviceItem[] }>> {
  const found = await findPanel(request)
  if (!found.ok) return found
  if (!selectorId) return { ok: false, error: say('devicePanel.noSelectorId') }
  const selector = found.panel.selectors.find(({ id }) => id === selectorId)
  if (!selector) return { ok: false, error: say('devicePanel.undeclaredSelector', { selectorId }) }

  const label = say('devicePanel.selectorLabel', { id: selectorId })
  const answer = await ask(
    found,
    label,
    selector.source,
    { query, projectPath: request.projectPath },
    context,
  )
  return answer.ok ? { ok: true, items: parseStructuredItems(answer.data) } : answer
}

/** `selection` holds what is chosen in the selectors, under their keys. */
export async function loadDeviceOptions(
  request: PanelRequest,
  selection: ToolArgs,
  context: ToolContext,
): Promise<Result<{ options: DeviceOption[] }>> {
  // A plugin that is off or has no panel ends the request here, before any of its programs is
  // started.
  const found = await findPanel(request)
  if (!found.ok) return found
  // The selection is spread last, so its entries win over the request's path if they share a name.
  const args = { projectPath: request.projectPath, ...selection }
  const answer = await ask(found, 'optionLoader', found.panel.optionLoader, args, context)
  // Text that is not JSON, such as `No board selected.`, gives a success with an empty list, not
  // an error.
  return answer.ok ? { ok: true, options: parseStructuredOptions(answer.data) } : answer
}

/**
 * Passes one name and value to the plugin's `optionSet` binding. The answer holds only the
 * plugin's text; whoever needs the options as they now stand has to load them again.
 */
export async function setDeviceOption(
  request: PanelRequest,
  option: { name: string; value: string },
  context: ToolContext,
): Promise<CapabilityResult> {
  const found = await findPanel(request)
  if (!found.ok) return found
  const args = { ...option, projectPath: request.projectPath }
  const answer = await ask(found, 'optionSet', found.panel.optionSet, args, context)
  return answer.ok ? { ok: true, text: answer.text } : answer
}

/**
 * The plugin named in the request wins; otherwise the toolchain is resolved from the project.
 * Either way it must be active and declare a panel, so the callers can use `panel` without further
 * checks.
 */
async function findPanel(request: PanelRequest): Promise<Result<Panel>> {
  const pluginId = request.pluginId || (await resolveActiveToolchainId(request.projectPath ?? ''))
  if (!pluginId) return { ok: false, error: say('devicePanel.noPlugin') }
  const manifest = pluginManager.getActiveManifest(pluginId)
  if (!manifest) return { ok: false, error: say('pluginTools.pluginOff', { pluginId }) }
  const panel = devicePanelOf(manifest)
  return panel
    ? { ok: true, pluginId, panel }
    : { ok: false, error: say('devicePanel.undeclared', { pluginId }) }
}

/** A failure is an error, never data: its text must not be offered as a board to choose. */
async function ask(
  { pluginId }: Panel,
  label: string,
  binding: CapabilityBinding | undefined,
  args: ToolArgs,
  context: ToolContext,
): Promise<Result<{ text: string; data: string }>> {
  // A panel may leave out its loader or setter; the label tells the user which binding is absent.
  if (!binding) return { ok: false, error: say('devicePanel.noBinding', { label }) }
  // The output is needed whole, as data. A run in the terminal would be answered when it has only
  // begun, with nothing to parse, so streaming and terminal are switched off whatever the manifest
  // says.
  const quiet = { stream: false, streamChannel: undefined, pty: false }
  const {
    ok,
    error,
    text = '',
    stdout,
  } = await runFlatBinding(binding.transport === 'cli' ? { ...binding, ...quiet } : binding, {
    pluginId,
    name: '',
    label,
    args: { ...args, raw: true },
    context,
  })
  // Standard output is preferred as data, and `text` serves where the binding gives none. An empty
  // output is still data, since `??` replaces only an absent one. A failure without an `error` is
  // explained by its text.
  return ok ? { ok, text, data: stdout ?? text } : { ok, error: error ?? text }
}
