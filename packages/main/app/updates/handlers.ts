import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { appRoot } from '../../base/folders.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { saveAndQuit } from '../window/mainWindow.ts'
import { updater } from './Updater.ts'

/** As the user's was, before the proxy and the plugins added to it. */
const startEnv = { ...process.env }

export const updateHandlers = {
  'update:check': () => updater.check(),
  'update:download': () => updater.download(),
  'update:install': () => void (updater.canInstall && saveAndQuit(() => process.once('exit', startAgain))),
  'update:skip': ({ version = '' }) => updater.skip(version.trim()),
} satisfies SomeHandlers

function startAgain(): void {
  const args = [join(appRoot, 'scripts', 'start.mjs'), ...process.argv.slice(2)]
  spawn(process.execPath, args, { env: startEnv, detached: true, stdio: 'ignore' }).unref()
}
