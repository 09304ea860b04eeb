/** The page's end of the simulation's worker. It passes on only what concerns the run that was asked for last. */
import type { SimHostMessage, SimWorkerMessage } from '@larkspan/emulator/messages.ts'

const SERIAL_BATCH_MS = 50

interface Listeners {
  onMessage(message: Exclude<SimWorkerMessage, { type: 'serial' }>): void
  /** Decoded as UTF-8, in batches. */
  onSerial(text: string): void
  onFailure(message: string): void
}

export class SimulationWorker {
  readonly #worker = new Worker(new URL('./sim.worker.ts', import.meta.url), { type: 'module' })
  readonly #listeners: Listeners
  /** Loads and resets that the worker has not answered yet. */
  #unanswered = 0
  #decoder = new TextDecoder()
  #serialText = ''
  #serialTimer: ReturnType<typeof setTimeout> | undefined

  constructor(listeners: Listeners) {
    this.#listeners = listeners
    this.#worker.onmessage = ({ data }) => this.#receive(data)
    this.#worker.onerror = ({ message }) => listeners.onFailure(message || 'unknown')
  }

  post(message: SimHostMessage): void {
    if (message.type === 'load' || message.type === 'reset') {
      this.#unanswered++
      this.#decoder = new TextDecoder()
      this.dropWaitingSerial()
    }
    this.#worker.postMessage(message)
  }

  /** Answers what was waiting for its batch. */
  dropWaitingSerial(): string {
    const text = this.#serialText
    clearTimeout(this.#serialTimer)
    this.#serialTimer = undefined
    this.#serialText = ''
    return text
  }

  stop(): void {
    this.dropWaitingSerial()
    this.#worker.terminate()
  }

  #receive(message: SimWorkerMessage) {
    if (message.type === 'loaded' || message.type === 'restarted') this.#unanswered--
    if (this.#unanswered > 0) return
    if (message.type !== 'serial') return this.#listeners.onMessage(message)
    this.#serialText += this.#decoder.decode(message.bytes, { stream: true })
    this.#serialTimer ??= setTimeout(
      () => this.#listeners.onSerial(this.dropWaitingSerial()),
      SERIAL_BATCH_MS,
    )
  }
}
