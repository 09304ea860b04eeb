/** A call that the Arduino CLI daemon refused, with its own reason as the message, or that never reached it. */
export class DaemonError extends Error {
  readonly isDaemonGone: boolean

  constructor(message: string, isDaemonGone: boolean) {
    super(message)
    this.isDaemonGone = isDaemonGone
  }
}
