/** One channel to an Arduino CLI daemon, with its methods as promises. Failures are thrown as `DaemonError`. */
import { fileURLToPath } from 'node:url'
import { Client, connectivityState, credentials, type ServiceError, status } from '@grpc/grpc-js'
import { loadSync, type ServiceDefinition } from '@grpc/proto-loader'
import { DaemonError } from './DaemonError.ts'
import type { Calls, Streams } from './messages.ts'

const MAX_MESSAGE_BYTES = 16 * 1024 * 1024
const CALL_TIMEOUT_MS = 30_000

export const arduinoCoreService = loadSync(
  fileURLToPath(new URL('proto/cc/arduino/cli/commands/v1/commands.proto', import.meta.url)),
  { keepCase: true, longs: String, enums: String, defaults: true, oneofs: true },
)['cc.arduino.cli.commands.v1.ArduinoCoreService'] as ServiceDefinition

export class ArduinoCoreClient {
  readonly #client: Client

  constructor(address: string) {
    this.#client = new Client(address, credentials.createInsecure(), {
      'grpc.max_receive_message_length': MAX_MESSAGE_BYTES,
      'grpc.max_send_message_length': MAX_MESSAGE_BYTES,
      // An unused channel would go idle after half an hour, and then count as not connected.
      'grpc.client_idle_timeout_ms': 2 ** 31 - 1,
      // The daemon is on this machine, whatever proxy the environment names.
      'grpc.enable_http_proxy': 0,
      // A shared pool would hand a relaunched daemon's client the back-off that its dead predecessor earned.
      'grpc.use_local_subchannel_pool': 1,
    })
  }

  waitForReady(timeoutMs: number): Promise<void> {
    return new Promise((resolve, reject) =>
      this.#client.waitForReady(Date.now() + timeoutMs, (error) => (error ? reject(error) : resolve())),
    )
  }

  isReady(): boolean {
    return this.#client.getChannel().getConnectivityState(false) === connectivityState.READY
  }

  call<Name extends keyof Calls>(
    name: Name,
    request: Calls[Name]['request'],
    timeoutMs = CALL_TIMEOUT_MS,
  ): Promise<Calls[Name]['response']> {
    const { path, requestSerialize, responseDeserialize } = arduinoCoreService[name]!
    return new Promise((resolve, reject) =>
      this.#client.makeUnaryRequest(
        path,
        requestSerialize,
        responseDeserialize,
        request,
        { deadline: Date.now() + timeoutMs },
        (error, response) =>
          error ? reject(toDaemonError(error)) : resolve(response as Calls[Name]['response']),
      ),
    )
  }

  /** Reads a stream to its end. When `signal` aborts, the daemon is told and the signal's reason is thrown. */
  stream<Name extends keyof Streams>(
    name: Name,
    request: Streams[Name]['request'],
    onMessage: (message: Streams[Name]['response']) => void,
    signal?: AbortSignal,
  ): Promise<void> {
    const { path, requestSerialize, responseDeserialize } = arduinoCoreService[name]!
    return new Promise((resolve, reject) => {
      signal?.throwIfAborted()
      const stream = this.#client.makeServerStreamRequest(
        path,
        requestSerialize,
        responseDeserialize,
        request,
      )
      const cancel = () => {
        reject(signal?.reason)
        stream.cancel()
      }
      signal?.addEventListener('abort', cancel, { once: true })
      let failure: DaemonError | undefined
      stream.on('data', (message) => signal?.aborted || onMessage(message))
      // The error overtakes messages that are still buffered; `end` follows them, also after an error.
      stream.on('error', (error: ServiceError) => {
        failure = toDaemonError(error)
      })
      stream.on('end', () => {
        signal?.removeEventListener('abort', cancel)
        if (failure) reject(failure)
        else resolve()
      })
    })
  }

  close(): void {
    this.#client.close()
  }
}

/** A daemon that shuts down cancels its calls; our own cancels never get this far. */
const toDaemonError = (error: ServiceError) =>
  new DaemonError(
    error.details || error.message,
    error.code === status.UNAVAILABLE || error.code === status.CANCELLED,
  )
