/**
 * The icon in the system's tray. A small program of the package `systray2` draws it and speaks lines of JSON; it is
 * started from here, because the package's own wrapper would prefer one that lies in the current folder.
 */
import { spawn } from 'node:child_process'
import { accessSync, chmodSync, constants, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'
import { errorText } from '@larkspan/core/result.ts'
import { runProcess } from '@larkspan/system/runProcess.ts'
import type { Tray, TrayMenu } from '../types.ts'

const START_MS = 60_000
const HELPERS: Partial<Record<NodeJS.Platform, string>> = {
  linux: 'tray_linux_release',
  darwin: 'tray_darwin_release',
  win32: 'tray_windows_release.exe',
}

/** Where there can be no icon, one line says why and the answer is nothing. */
export async function openTray(iconFolder: string, first: TrayMenu): Promise<Tray | undefined> {
  try {
    if (process.platform === 'linux' && !(await hasTrayArea()))
      throw new Error('this desktop has no tray area')
    const icon = readFileSync(
      join(iconFolder, process.platform === 'win32' ? 'icon.ico' : 'icon.png'),
      'base64',
    )
    return await startHelper(icon, first)
  } catch (error) {
    console.log(`[tray] 托盘创建失败：${errorText(error)}`)
    return undefined
  }
}

function startHelper(icon: string, first: TrayMenu): Promise<Tray> {
  const helper = spawn(findHelper(), { stdio: ['pipe', 'pipe', 'ignore'], windowsHide: true })
  const send = (message: object) => helper.stdin.write(`${JSON.stringify(message)}\n`)
  const stop = () => void helper.kill()
  helper.stdin.on('error', () => {}) // its end tells the same
  process.on('exit', stop)

  let menu = first
  const describe = () => ({
    icon,
    title: '',
    tooltip: menu.tooltip,
    items: menu.entries.map((entry, index) => ({
      __id: index + 1,
      ...(entry === 'separator'
        ? { title: '<SEPARATOR>', enabled: true }
        : { title: entry.label, enabled: !!entry.run, hidden: entry.isHidden }),
    })),
  })
  function update(next: TrayMenu) {
    menu = next
    send({ type: 'update-menu', menu: describe() }) // changes only icon and tooltip
    for (const [index, item] of describe().items.entries())
      if (menu.entries[index] !== 'separator') send({ type: 'update-item', item, seq_id: -1 })
  }

  return new Promise((resolve, reject) => {
    const ended = new Promise<void>((end) => helper.on('error', () => end()).on('exit', () => end()))
    const limit = setTimeout(stop, START_MS).unref()
    void ended.then(() => reject(new Error('its helper did not start')))
    createInterface(helper.stdout).on('line', (line) => {
      if (/"type": ?"ready"/.test(line)) {
        clearTimeout(limit)
        send(describe())
        resolve({ ended, update, destroy: stop })
      }
      const clicked =
        /"type": ?"clicked"/.test(line) && menu.entries[Number(line.match(/.*"__id": ?(\d+)/)?.[1]) - 1]
      if (clicked && clicked !== 'separator') clicked.run?.()
    })
  })
}

function findHelper(): string {
  const path = fileURLToPath(new URL(`traybin/${HELPERS[process.platform]}`, import.meta.resolve('systray2')))
  try {
    accessSync(path, constants.X_OK)
  } catch {
    chmodSync(path, 0o755) // the package ships it without the right to run
  }
  return path
}

/** The helper runs happily where nothing shows its icon, and a hidden window could then not be called back. */
async function hasTrayArea(): Promise<boolean> {
  const ask = [
    '--print-reply',
    '--dest=org.freedesktop.DBus',
    '/',
    'org.freedesktop.DBus.NameHasOwner',
    'string:org.kde.StatusNotifierWatcher',
  ]
  // Without an address the question would start a bus of its own.
  if (process.env.DBUS_SESSION_BUS_ADDRESS) {
    const answer = await runProcess('dbus-send', ask, { timeoutMs: 5_000 })
    if (answer.ok && answer.stdout.includes('boolean true')) return true
  }
  return (await import('../native/x11.ts')).hasTrayArea()
}
