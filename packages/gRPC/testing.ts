/** A daemon whose methods a test plays. */
import { promisify } from 'node:util'
import {
  Server,
  ServerCredentials,
  type ServerWritableStream,
  type UntypedServiceImplementation,
} from '@grpc/grpc-js'
import { onTestFinished, vi } from 'vitest'
import { arduinoCoreService } from './ArduinoCoreClient.ts'
import { GRPCConnection } from './GRPCConnection.ts'

export type Stream = ServerWritableStream<object, object>

/** Serves for the running test, and brings a connection that is still to be connected. */
export async function startDaemon(methods: UntypedServiceImplementation = {}) {
  const server = new Server()
  const created = vi.fn((_call, answer) => answer(null, { instance: { id: 7 } }))
  server.addService(arduinoCoreService, { Create: created, Init: (call: Stream) => call.end(), ...methods })
  const port = await promisify(server.bindAsync).call(
    server,
    '127.0.0.1:0',
    ServerCredentials.createInsecure(),
  )
  const connection = new GRPCConnection()
  onTestFinished(() => {
    connection.disconnect()
    server.forceShutdown()
  })
  return { connection, port, created, server }
}
