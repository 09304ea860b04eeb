/**
 * What is dropped where nothing takes it does nothing: a browser would open it, and some in place of the workbench. Text
 * still goes into fields. Whoever takes a drop calls `preventDefault`.
 */

const TEXT_FIELDS = 'input, textarea, [contenteditable]'

export function refuseStrayDrops(): () => void {
  const listening = new AbortController()
  function refuse(event: DragEvent): void {
    const { dataTransfer, defaultPrevented, target } = event
    const isForField =
      !dataTransfer?.types.includes('Files') && target instanceof Element && target.closest(TEXT_FIELDS)
    if (defaultPrevented || isForField) return
    event.preventDefault()
    if (dataTransfer) dataTransfer.dropEffect = 'none'
  }
  for (const type of ['dragover', 'drop'] as const)
    window.addEventListener(type, refuse, { signal: listening.signal })
  return () => listening.abort()
}
