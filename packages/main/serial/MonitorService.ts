/** The user's serial monitor: one port at a time, whose lines and state go to the page. */
import { oneAtATime } from '@larkspan/core/utils/oneAtATime.ts'
import { sendToPage } from '../bridge/events.ts'
import { say } from '../language/say.ts'
import { type LinePort, openLinePort } from './openLinePort.ts'

class MonitorService {
  #open: { port: string; baudRate: number; line: LinePort } | undefined
  readonly #inTurn = oneAtATime()

  /** Closes the port that was open first. Rejects with the system's reason. */
  open(port: string, baudRate: number, tries = 1): Promise<void> {
    const report = (connected: boolean) => sendToPage('monitor:onStatus', { connected, port, baudRate })
    return this.#inTurn(async () => {
      await this.#open?.line.close()
      const line = await openLinePort({
        path: port,
        baudRate,
        tries,
        onLine: (text) => sendToPage('monitor:onData', { data: `${text}\n`, timestamp: Date.now() }),
        onClose: (error) => {
          console.log('[Monitor] Port closed', error?.message ?? '')
          this.#open = undefined
          report(false)
        },
      })
      console.log(`[Monitor] Connected to ${port} at ${baudRate} baud`)
      this.#open = { port, baudRate, line }
      report(true)
    })
  }

  async send(data: string): Promise<void> {
    if (!this.#open) throw new Error(say('monitor.notConnected'))
    await this.#open.line.write(data)
  }

  /** Never rejects. */
  close(): Promise<void> {
    return this.#inTurn(() => this.#open?.line.close())
  }

  /** The rate at which the monitor listens on that port; nothing when it does not. */
  baudRateOn(port: string): number | undefined {
    return this.#open?.port.toLowerCase() === port.toLowerCase() ? this.#open.baudRate : undefined
  }
}

export const monitorService = new MonitorService()
