/** Work that fails with nobody waiting for it leaves a line under the page's own tag. */
export function logUnhandledRejections(): () => void {
  const log = (event: PromiseRejectionEvent) => {
    event.preventDefault()
    console.error('[UNHANDLED] Unhandled promise rejection:', event.reason)
  }
  window.addEventListener('unhandledrejection', log)
  return () => window.removeEventListener('unhandledrejection', log)
}
