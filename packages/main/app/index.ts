/** The core process. It starts the browser first and loads everything else while that comes up. */
import './lifecycle/resolveOwnImports.ts'

// Not at the top, where they would be looked for before the line above has run.
const { dataFolder } = await import('./claim.ts')
const { openWindow } = await import('@larkspan/shell/openWindow.ts')
const opened = await openWindow(dataFolder, process.argv.includes('--headless'))
console.log('[Main] Initializing Larkspan...')
const { startCore } = await import('./lifecycle/startCore.ts')
await startCore(opened)
