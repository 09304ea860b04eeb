/** The transports that send a call to something that runs elsewhere, and pass on its answer. */
import { toolError } from '@larkspan/core/agent/toolError.ts'
import { firstText } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { CapabilityBinding } from '@larkspan/core/types/plugin.ts'
import { unlessAborted } from '@larkspan/system/unlessAborted.ts'
import { say } from '../../base/say.ts'
import type { MethodAnswer, ToolArgs, ToolContext } from '../../base/tools/toolContext.ts'
import { callToolByPlugin } from '../mcp/mcpTools.ts'
import { callMqttTool } from '../mqtt/callMqttTool.ts'
import { stdioBridge } from '../stdioBackends/stdioBridge.ts'
import { callHttp } from './httpDriver.ts'

type RemoteBinding = Exclude<CapabilityBinding, { transport: 'cli' | 'internal' }>

/** Every failure is an answer, and a cancel ends the wait at once. */
export async function callTransport(
  pluginId: string,
  binding: RemoteBinding,
  args: ToolArgs,
  context: ToolContext,
): Promise<MethodAnswer> {
  try {
    context.signal.throwIfAborted()
    return await call(pluginId, binding, args, context)
  } catch (error) {
    return context.signal.aborted ? say('call.cancelled') : toolError(errorText(error))
  }
}

async function call(
  pluginId: string,
  binding: RemoteBinding,
  args: ToolArgs,
  { scope, signal }: ToolContext,
): Promise<MethodAnswer> {
  switch (binding.transport) {
    case 'http':
      return callHttp(pluginId, binding, args, signal)
    case 'mcp':
      return callToolByPlugin(pluginId, binding, args, signal)
    case 'mqtt':
      return unlessAborted(callMqttTool(pluginId, binding, args, signal), signal)
    case 'grpc':
      return (await import('./grpcDriver.ts')).callGrpc(pluginId, binding, args, signal)
    case 'backend': {
      const project = firstText(args.projectPath, scope.projectPath, scope.workspacePath)
      const answer = await unlessAborted(stdioBridge.invoke(pluginId, binding, args, project), signal)
      return typeof answer === 'string' ? answer : JSON.stringify(answer ?? null, null, 2)
    }
  }
}
