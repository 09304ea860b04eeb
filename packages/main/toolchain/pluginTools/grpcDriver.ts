/** Runs a plugin's `grpc` binding against its own backend. Failures are thrown as messages for the caller. */
import { resolve } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import type { GrpcBlock, PluginManifest } from '@larkspan/core/types/plugin.ts'
import {
  callMethod,
  connectLocally,
  loadServices,
  type Method,
  type Services,
} from '@larkspan/grpc/callMethod.ts'
import { isFile } from '@larkspan/system/lookAround.ts'
import { within } from '@larkspan/system/pathGuard.ts'
import { say } from '../../base/say.ts'
import type { ToolArgs } from '../../base/tools/toolContext.ts'
import { listBackends } from '../backends/backendManager.ts'
import { pluginManager } from '../plugins/manager.ts'
import { buildGrpcRequest, replyText } from './grpcMessages.ts'

/**
 * Counted from when the connection stands, because `callGrpc` makes this timer after
 * `connectLocally` has answered. The message of a timed out stream shows it in seconds, here 30.
 */
const CALL_TIMEOUT_MS = 30_000

/** By the manifest, which an update replaces, and then by file. */
const loaded = new WeakMap<PluginManifest, Map<string, Services>>()

/**
 * Port and method are settled before anything is opened, so a backend that is not ready or an
 * unknown method throws with no client to close. Once connected, a cancelled call is an answer in
 * words, while other failures throw.
 */
export async function callGrpc(
  pluginId: string,
  block: GrpcBlock,
  args: ToolArgs,
  signal: AbortSignal,
): Promise<string> {
  const port = backendPort(pluginId, block)
  const method = findMethod(pluginId, block)
  const client = await connectLocally(port, signal).catch((error) => {
    throw new Error(say('grpc.noConnection', { pluginId, port, error: errorText(error) }))
  })
  const limit = AbortSignal.timeout(CALL_TIMEOUT_MS)
  try {
    const request = buildGrpcRequest(method, block, args)
    const replies = await callMethod(client, method, request, AbortSignal.any([signal, limit]))
    // Replies without text are dropped before joining, so they leave no blank lines: "a", "" and
    // "b" become "a\nb" with the default separator. If nothing is left, the answer says that there
    // was no output.
    const texts = replies.map((reply) => replyText(reply, block.response?.field)).filter(Boolean)
    return texts.join(block.response?.join ?? '\n') || say('output.none')
  } catch (error) {
    // Either signal can break the call off, so the caller's own is asked first; only then is the
    // error taken for a failure.
    if (signal.aborted) return say('grpc.cancelled')
    if (!method.responseStream)
      throw new Error(
        say('grpc.failed', { service: block.service, method: block.method, error: errorText(error) }),
      )
    throw new Error(
      limit.aborted
        ? say('grpc.timedOut', { seconds: CALL_TIMEOUT_MS / 1000 })
        : say('grpc.brokeOff', { error: errorText(error) }),
    )
  } finally {
    // Runs after an answer, a cancellation and a throw alike, so the client never outlives the
    // call.
    client.close()
  }
}

function backendPort(pluginId: string, { backendId = 'default' }: GrpcBlock): number {
  const backend = listBackends().find((each) => each.pluginId === pluginId && each.backendId === backendId)
  // A backend counts only when it is ready and has a port; one that is still without a port, or
  // has port 0, is refused like a missing one.
  if (backend?.state === 'ready' && backend.port) return backend.port
  throw new Error(say('grpc.notReady', { pluginId, backendId }))
}

function findMethod(pluginId: string, block: GrpcBlock): Method {
  const services = servicesOf(pluginId, block)
  const shortName = (name: string) => name.split('.').at(-1)
  // The exact name wins. Otherwise the last parts are compared, so `Daemon` finds `pkg.v1.Daemon`,
  // and so does `other.Daemon`. If several services share that last part, the first in the map is
  // taken.
  const service =
    services.get(block.service) ??
    [...services].find(([name]) => shortName(name) === shortName(block.service))?.[1]
  if (!service) {
    const known = [...services.keys()].join(', ') || say('grpc.none')
    throw new Error(say('grpc.noService', { pluginId, service: block.service, known }))
  }
  // Without the check for own keys, an inherited name such as `toString` would pass as a method.
  const method = Object.hasOwn(service, block.method) ? service[block.method] : undefined
  if (!method)
    throw new Error(
      say('grpc.noMethod', {
        service: block.service,
        method: block.method,
        known: Object.keys(service).join(', '),
      }),
    )
  // `callGrpc` builds one request object from the arguments, so a method that expects a stream of
  // requests is refused before connecting.
  if (method.requestStream) throw new Error(say('grpc.streaming', { method: block.method }))
  return method
}

function servicesOf(pluginId: string, { proto = 'proto/daemon.proto' }: GrpcBlock): Services {
  const manifest = pluginManager.getManifest(pluginId)
  const folder = pluginManager.getPluginDir(pluginId)
  if (!manifest || !folder) throw new Error(say('grpc.noFolder', { pluginId }))
  const file = resolve(folder, proto)
  // `resolve` lets `../x.proto` or an absolute path leave the plugin's folder, so this has to come
  // before the file is looked at or loaded.
  if (!within(folder, file)) throw new Error(say('grpc.outside', { pluginId, proto }))
  if (!isFile(file)) throw new Error(say('grpc.noProto', { pluginId, proto }))
  try {
    // `loadServices` is given the file's path, and only what it returns is kept. If it throws,
    // nothing is stored and the next call reads the file again. A file that did load is not read
    // again until the manifest is another object.
    return loaded.getOrInsert(manifest, new Map()).getOrInsertComputed(file, loadServices)
  } catch (error) {
    throw new Error(say('grpc.badProto', { pluginId, error: errorText(error) }))
  }
}
