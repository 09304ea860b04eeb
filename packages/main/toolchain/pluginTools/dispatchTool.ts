/** Runs a plugin's tool or command, which name their transport and keep its fields in a block of that name. */
import type { CapabilityResult } from '@larkspan/core/types/build.ts'
import type { CapabilityBinding, ToolTransport, TransportBlocks } from '@larkspan/core/types/plugin.ts'
import { sendToPage } from '../../base/events.ts'
import { say } from '../../base/say.ts'
import { SERVICE_NAMES } from './internalServices.ts'
import { type BindingCall, runBinding } from './runBinding.ts'

/** A model may be the reader, so the reason why nothing ran is a text like any other failure. */
export type ToolAnswer = Omit<CapabilityResult, 'error' | 'build'> & { text: string; timedOut?: boolean }

/** Never throws. */
export async function dispatchTool(
  tool: TransportBlocks & { transport: ToolTransport },
  call: Omit<BindingCall, 'label'>,
): Promise<ToolAnswer> {
  const { pluginId, name, context } = call
  const { transport } = tool
  const label = say('pluginTools.label', { pluginId, name })
  if (!tool[transport]) return failure(say('pluginTools.noBlock', { label, transport }))

  const binding = { ...tool[transport], transport } as CapabilityBinding
  const {
    error,
    text = '',
    stdout: _stdout,
    build,
    ...verdict
  } = await runBinding(binding, {
    ...call,
    label,
    context: { ...context, pluginId },
  })
  // An internal binding is refused only for a method that does not exist.
  if (error)
    return failure(
      transport === 'internal'
        ? say('pluginTools.services', { error, services: SERVICE_NAMES.join(', ') })
        : error,
    )
  // It may have written where the project's watcher does not look, such as into `build`.
  if (transport === 'cli' && verdict.ok)
    sendToPage('project:fsChanged', { structural: true, changed: [], removed: [] })
  return { ...verdict, text, ...(build?.obstacle === 'timedOut' && { timedOut: true }) }
}

const failure = (reason: string): ToolAnswer => ({ ok: false, text: `Error: ${reason}` })
