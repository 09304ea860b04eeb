/** Thrown by a route: the status and the body with which the service says no. */
export class Refusal extends Error {
  readonly status: number
  readonly body: object

  constructor(status: number, error: string, more: { code?: string; remaining?: number } = {}) {
    super(error)
    this.status = status
    this.body = { error, ...more }
  }
}
