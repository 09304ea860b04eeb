/** Installations that the user has begun in a catalogue, and may end there. */

const underWay = new Map<string, AbortController>()

/** The name is a library's, or a platform's id. Answers false when the user has ended it. */
export async function cancellable(
  name: string,
  install: (signal: AbortSignal) => Promise<void>,
): Promise<boolean> {
  const cancel = new AbortController()
  underWay.set(name, cancel)
  try {
    await install(cancel.signal)
  } catch (error) {
    if (!cancel.signal.aborted) throw error
    return false
  } finally {
    underWay.delete(name)
  }
  return true
}

export const cancelInstall = (name: string): void => underWay.get(name)?.abort()
