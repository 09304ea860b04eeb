/** For `.catch` of a request that nobody waits for and whose failure leaves the page as it should be. */
export function ignoreFailure(): undefined {
  return undefined
}
