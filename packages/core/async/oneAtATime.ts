/** Makes a queue: work given to it starts when all earlier work has ended, however that ended. */
export function oneAtATime() {
  let last: Promise<unknown> = Promise.resolve()
  return <T>(work: () => T | Promise<T>): Promise<T> => {
    const result = last.then(work)
    last = result.catch(() => {}) // its own caller hears of the failure
    return result
  }
}
