/** Tells the floors above which project the page has opened. */

const listeners = new Set<(folder: string) => unknown>()

export function onProjectOpened(listener: (folder: string) => unknown): void {
  listeners.add(listener)
}

export function announceOpenedProject(folder: string): void {
  for (const listener of listeners) listener(folder)
}
