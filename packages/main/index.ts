/** The core process. It asks for the window first and loads its services while the browser is starting. */
import { flushConfigSave, initConfig } from './settings/store.ts'

process.on('unhandledRejection', (reason) =>
  console.error('[UNHANDLED] Unhandled promise rejection:', reason),
)
process.on('uncaughtException', (error) => console.error('[UNCAUGHT] Uncaught exception:', error))
process.on('exit', flushConfigSave)

console.log('[Main] Initializing Larkspan...')
initConfig(undefined)
const { initialize } = await import('./lifecycle/startupSteps.ts')
await initialize()
