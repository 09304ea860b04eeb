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
import type { ToolArgs } from '../../base/tools/toolContext.ts'
import { listBackends } from '../backends/backendManager.ts'
import { pluginManager } from '../plugins/manager.ts'
import { buildGrpcRequest, replyText } from './grpcMessages.ts'

const CALL_TIMEOUT_MS = 30_000

/** By the manifest, which an update replaces, and then by file. */
const loaded = new WeakMap<PluginManifest, Map<string, Services>>()

export async function callGrpc(
  pluginId: string,
  block: GrpcBlock,
  args: ToolArgs,
  signal: AbortSignal,
): Promise<string> {
  const port = backendPort(pluginId, block)
  const method = findMethod(pluginId, block)
  const client = await connectLocally(port, signal).catch((error) => {
    throw new Error(`无法连接插件 ${pluginId} 后端（127.0.0.1:${port}）: ${errorText(error)}`)
  })
  const limit = AbortSignal.timeout(CALL_TIMEOUT_MS)
  try {
    const request = buildGrpcRequest(method, block, args)
    const replies = await callMethod(client, method, request, AbortSignal.any([signal, limit]))
    const texts = replies.map((reply) => replyText(reply, block.response?.field)).filter(Boolean)
    return texts.join(block.response?.join ?? '\n') || '(无输出)'
  } catch (error) {
    if (signal.aborted) return '(gRPC 调用已被用户取消)'
    if (!method.responseStream)
      throw new Error(`gRPC ${block.service}.${block.method} 调用失败: ${errorText(error)}`)
    throw new Error(
      limit.aborted
        ? `gRPC 流式调用超时（${CALL_TIMEOUT_MS / 1000}s 无结束）。已取消。`
        : `gRPC 流式调用中断: ${errorText(error)}`,
    )
  } finally {
    client.close()
  }
}

function backendPort(pluginId: string, { backendId = 'default' }: GrpcBlock): number {
  const backend = listBackends().find((each) => each.pluginId === pluginId && each.backendId === backendId)
  if (backend?.state === 'ready' && backend.port) return backend.port
  throw new Error(`插件 ${pluginId} 的 gRPC 后端未就绪（backend ${backendId}）。请检查插件后端状态。`)
}

function findMethod(pluginId: string, block: GrpcBlock): Method {
  const services = servicesOf(pluginId, block)
  const shortName = (name: string) => name.split('.').at(-1)
  const service =
    services.get(block.service) ??
    [...services].find(([name]) => shortName(name) === shortName(block.service))?.[1]
  if (!service) {
    const known = [...services.keys()].join(', ') || '(无)'
    throw new Error(`插件 ${pluginId} 的 proto 中未找到服务 "${block.service}"。可用服务：${known}`)
  }
  const method = Object.hasOwn(service, block.method) ? service[block.method] : undefined
  if (!method)
    throw new Error(
      `服务 ${block.service} 中未找到方法 "${block.method}"。可用：${Object.keys(service).join(', ')}`,
    )
  if (method.requestStream)
    throw new Error(
      `方法 ${block.method} 是 client-streaming / bidi，暂不支持（仅支持 unary 与 server-streaming）。`,
    )
  return method
}

function servicesOf(pluginId: string, { proto = 'proto/daemon.proto' }: GrpcBlock): Services {
  const manifest = pluginManager.getManifest(pluginId)
  const folder = pluginManager.getPluginDir(pluginId)
  if (!manifest || !folder) throw new Error(`插件 ${pluginId} 目录不存在`)
  const file = resolve(folder, proto)
  if (!within(folder, file)) throw new Error(`插件 ${pluginId} 的 proto 路径越出插件目录: ${proto}`)
  if (!isFile(file))
    throw new Error(
      `插件 ${pluginId} 缺少 proto 文件: ${proto}（请在 manifest.grpc.proto 声明插件内 .proto 相对路径）`,
    )
  try {
    return loaded.getOrInsert(manifest, new Map()).getOrInsertComputed(file, loadServices)
  } catch (error) {
    throw new Error(
      `插件 ${pluginId} 的 proto 加载失败: ${errorText(error)}\n提示：proto 若 import 了 google/rpc 等类型，需随插件自带或调整 includeDirs`,
    )
  }
}
