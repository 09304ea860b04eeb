/** The core process. It starts the browser first and loads everything else while that comes up. */
import { openWindow } from '@larkspan/shell/openWindow.ts'
import { dataFolder } from './claim.ts'
import './lifecycle/resolveOwnImports.ts'

const opened = await openWindow(dataFolder, process.argv.includes('--headless'))
console.log('[Main] Initializing Larkspan...')
const { startCore } = await import('./lifecycle/startCore.ts')
await startCore(opened)
