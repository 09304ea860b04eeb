/** The core process. It starts the browser first and loads everything else while that comes up. */
import { openWindow } from '@larkspan/shell/openWindow.ts'
import { claimSingleInstance } from '@larkspan/shell/singleInstance.ts'
import { getUserDataPath } from '../base/folders.ts'
import './lifecycle/rememberPackages.ts'

const loadCore = () => import('./lifecycle/startCore.ts')

const claim = await claimSingleInstance(getUserDataPath(), async () => (await loadCore()).answerLaterStart())
if (!claim.isFirst) {
  await new Promise((written) => process.stdout.write(`${claim.answer}\n`, written))
  process.exit(0)
}

const opened = await openWindow(getUserDataPath(), process.argv.includes('--headless'))
console.log('[Main] Initializing Larkspan...')
await (await loadCore()).startCore(opened)
