/** Calls to a service that is known only from its `.proto` file, such as a plugin's backend. Failures are thrown. */
import { dirname } from 'node:path'
import { Client, credentials } from '@grpc/grpc-js'
import { loadSync, type MethodDefinition, type ServiceDefinition } from '@grpc/proto-loader'
import { unlessAborted } from '@larkspan/system/unlessAborted.ts'

const CONNECT_TIMEOUT_MS = 10_000

export type Method = MethodDefinition<object, object>
/** By their names with their packages. */
export type Services = Map<string, ServiceDefinition>

export function loadServices(protoFile: string): Services {
  const definitions = loadSync(protoFile, {
    keepCase: true,
    longs: String,
    enums: String,
    defaults: true,
    oneofs: true,
    includeDirs: [dirname(protoFile)],
  })
  // Messages and enumerations are in the same table, and have a `format`.
  return new Map(
    Object.entries(definitions).filter(
      (entry): entry is [string, ServiceDefinition] => !('format' in entry[1]),
    ),
  )
}

/** A channel of its own to a port of this machine, which the caller closes. */
export async function connectLocally(port: number, signal: AbortSignal): Promise<Client> {
  const client = new Client(`127.0.0.1:${port}`, credentials.createInsecure(), {
    'grpc.enable_http_proxy': 0,
    'grpc.use_local_subchannel_pool': 1,
  })
  const ready = new Promise<Client>((resolve, reject) =>
    client.waitForReady(Date.now() + CONNECT_TIMEOUT_MS, (error) =>
      error ? reject(error) : resolve(client),
    ),
  )
  return unlessAborted(ready, signal).catch((error) => {
    client.close()
    throw error
  })
}

/** The one reply, or all of a stream. The signal cancels the call. */
export async function callMethod(
  client: Client,
  method: Method,
  request: object,
  signal: AbortSignal,
): Promise<object[]> {
  // On the wire a single reply is a stream of one.
  const call = client.makeServerStreamRequest(
    method.path,
    method.requestSerialize,
    method.responseDeserialize,
    request,
  )
  try {
    return await unlessAborted(call.toArray(), signal)
  } finally {
    call.cancel()
  }
}
