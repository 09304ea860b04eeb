/** For `.catch` of a request that nobody waits for and whose failure leaves the page as it should be. It is logged. */
export function ignoreFailure(reason: unknown): undefined {
  console.warn('[Page] Went on after a failure:', reason)
}
