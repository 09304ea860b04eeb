/** The user's serial monitor: one port at a time, whose lines and state go to the page. */

import { oneAtATime } from '@larkspan/core/async/oneAtATime.ts'
import { errorText } from '@larkspan/core/result.ts'
import { sendToPage } from '../../base/events.ts'
import { say } from '../../base/say.ts'
import { LinesForPage } from './LinesForPage.ts'
import { type LinePort, openLinePort, TRIES_AFTER_UPLOAD } from './openLinePort.ts'
import { serialLogService } from './SerialLogService.ts'

interface Setting {
  port: string
  baudRate: number
}

class MonitorService {
  #open: (Setting & { line: LinePort }) | undefined
  /** Where to listen again after an upload, unless the user has opened or closed the monitor since. */
  #paused: Setting | undefined
  readonly #inTurn = oneAtATime()

  /** Closes the port that was open first. Rejects with the system's reason. */
  open(port: string, baudRate: number): Promise<void> {
    return this.#inTurn(() => this.#listen({ port, baudRate }))
  }

  async send(data: string): Promise<void> {
    if (!this.#open) throw new Error(say('monitor.notConnected'))
    await this.#open.line.write(data)
  }

  /** Who comes back after an upload keeps the agent's log off the port until then. Never rejects. */
  close(comesBack = false): Promise<void> {
    return this.#inTurn(async () => {
      this.#paused = comesBack ? this.#open : undefined
      await this.#open?.line.close()
      this.#shareWithLog()
    })
  }

  /** Lets go of that port, if it is the one that is open. */
  pause(port: string): Promise<void> {
    return this.#inTurn(async () => {
      if (!isOn(this.#open, port)) return
      this.#paused = this.#open
      await this.#open.line.close()
    })
  }

  /** Never rejects: a board that stays away leaves the monitor disconnected. */
  resume(port: string): Promise<void> {
    return this.#inTurn(async () => {
      const setting = this.#paused
      if (!isOn(setting, port)) return
      this.#paused = undefined
      await this.#listen(setting, TRIES_AFTER_UPLOAD).catch((error) =>
        console.warn('[Monitor] Open failed:', errorText(error)),
      )
    })
  }

  async #listen({ port, baudRate }: Setting, tries = 1): Promise<void> {
    const report = (connected: boolean) => sendToPage('monitor:onStatus', { connected, port, baudRate })
    await this.#open?.line.close()
    await serialLogService.leaveToMonitor(port)
    const lines = new LinesForPage()
    const line = await openLinePort({
      path: port,
      baudRate,
      tries,
      onLine: (text) => lines.add(text),
      onUnfinished: (data) => {
        void lines.flush()
        sendToPage('monitor:onUnfinished', { data })
      },
      onClose: (error) => {
        console.log('[Monitor] Port closed', error?.message ?? '')
        this.#open = undefined
        if (error) lines.add(say('monitor.lost'))
        void lines.flush()
        report(false)
        if (error) this.#shareWithLog()
      },
    }).catch((error) => {
      this.#shareWithLog()
      throw error
    })
    console.log(`[Monitor] Connected to ${port} at ${baudRate} baud`)
    this.#open = { port, baudRate, line }
    this.#paused = undefined
    report(true)
  }

  #shareWithLog(): void {
    void serialLogService.leaveToMonitor((this.#open ?? this.#paused)?.port)
  }
}

export const monitorService = new MonitorService()

const isOn = (setting: Setting | undefined, port: string): setting is Setting =>
  setting?.port.toLowerCase() === port.toLowerCase()
