/** Handing an address or a file to the user's own programs. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { dirname, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { runProcess } from '@larkspan/system/runProcess.ts'

export const isWebAddress = (url: string): boolean => /^https?:\/\//i.test(url) && URL.canParse(url)

/** Opens an http(s) address in the user's browser; rejects for any other, and when the system has no opener. */
export async function openOutside(url: string): Promise<void> {
  if (!isWebAddress(url)) throw new Error('Invalid URL')
  const { href } = new URL(url)
  if (process.platform === 'win32') return launch('rundll32', ['url.dll,FileProtocolHandler', href])
  return launch(process.platform === 'darwin' ? 'open' : 'xdg-open', [href])
}

/** Shows what is in a folder. The caller must know that it is one: a file would be run. */
export function openFolder(path: string): Promise<void> {
  if (process.platform === 'win32') return launch('explorer', [resolve(path)])
  return launch(process.platform === 'darwin' ? 'open' : 'xdg-open', [resolve(path)])
}

/** Selects a file or folder in the file manager; on a Linux desktop that cannot select, opens the folder around it. */
export async function showInFolder(path: string): Promise<void> {
  const target = resolve(path)
  if (process.platform === 'win32') return launch('explorer', ['/select,', target])
  if (process.platform === 'darwin') return launch('open', ['-R', target])
  const selected = await runProcess(
    'dbus-send',
    [
      '--print-reply',
      '--dest=org.freedesktop.FileManager1',
      '/org/freedesktop/FileManager1',
      'org.freedesktop.FileManager1.ShowItems',
      `array:string:${pathToFileURL(target).href.replaceAll(',', '%2C')}`, // a comma would part two items
      'string:',
    ],
    { timeoutMs: 5_000 },
  )
  if (!selected.ok || selected.code !== 0) await launch('xdg-open', [dirname(target)])
}

/** Starts a program that is the user's from then on: it outlives this one. */
async function launch(program: string, args: string[]): Promise<void> {
  const child = spawn(program, args, { detached: true, stdio: 'ignore' })
  child.unref()
  await once(child, 'spawn')
}
