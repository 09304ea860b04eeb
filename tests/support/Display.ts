/** A screen of its own with a window manager, for what only the real window can show. */
import { type ChildProcess, execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { setTimeout as delay } from 'node:timers/promises'
import { promisify } from 'node:util'
import { findProgram } from '@larkspan/system/findProgram.ts'
import { chromium, type Page } from 'playwright-core'
import type { Home } from './Home.ts'

const WAIT_MS = 60_000

export class Display {
  static readonly isAvailable = ['Xvfb', 'openbox', 'wmctrl', 'xprop'].every((program) =>
    findProgram(program),
  )

  /** What a program needs in its environment to open its window here, so that `attachToWindow` can reach it. */
  readonly env: NodeJS.ProcessEnv
  readonly #server: ChildProcess

  private constructor(server: ChildProcess, name: string) {
    this.#server = server
    this.env = { DISPLAY: name, LARKSPAN_TEST_DEBUGGING: '1' }
  }

  static async start(): Promise<Display> {
    const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1600x1000x24', '-noreset'], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    })
    const [number] = await once(server.stdio[3] as Readable, 'data')
    const display = new Display(server, `:${Number(number)}`)
    spawn('openbox', {
      env: { PATH: process.env.PATH, HOME: '/nonexistent', ...display.env },
      stdio: 'ignore',
    })
    // It gives its name before its list of windows.
    await until('a window manager', () =>
      display.windows().then(
        () => true,
        () => undefined,
      ),
    )
    return display
  }

  /** The ids of the windows on the screen. */
  async windows(): Promise<string[]> {
    return (await this.#run('wmctrl', '-l')).match(/^0x\w+/gm) ?? []
  }

  /** Of the windows on the screen. */
  async titles(): Promise<string[]> {
    return (await this.#run('wmctrl', '-l')).match(/(?<=^0x\w+ +\S+ +\S+ ).*/gm) ?? []
  }

  /** Adds a tray area, which is a window too. It ends with its screen. */
  async addTrayArea(): Promise<void> {
    spawn('trayer', { env: { PATH: process.env.PATH, ...this.env }, stdio: 'ignore' })
    await until('a tray area', async () => (await this.windows())[0])
  }

  async isMinimized(): Promise<boolean> {
    const [id = ''] = await this.windows()
    return (await this.#run('xprop', '-id', id, 'WM_STATE')).includes('Iconic')
  }

  /** As by dragging the corner of every window. */
  async resize(width: number, height: number): Promise<void> {
    for (const id of await this.windows())
      await this.#run('wmctrl', '-i', '-r', id, '-e', `0,-1,-1,${width},${height}`)
  }

  /** Presses the close button of every window. */
  async clickClose(): Promise<void> {
    for (const id of await this.windows()) await this.#run('wmctrl', '-i', '-c', id)
  }

  /** The window manager ends with its screen. */
  stop(): void {
    this.#server.kill()
  }

  async #run(program: string, ...args: string[]): Promise<string> {
    return (await promisify(execFile)(program, args, { env: { ...process.env, ...this.env } })).stdout
  }
}

/** The page in the real window of the program that lives in this home. */
export async function attachToWindow(home: Home): Promise<Page> {
  const portFile = join(home.dataFolder, 'browser', 'DevToolsActivePort')
  const port = await until(
    'the browser',
    () => existsSync(portFile) && parseInt(readFileSync(portFile, 'utf8'), 10),
  )
  // A connection that meets the page while its process is dead never sees it, even after the reload.
  const page = await until('its page', async () => {
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
    const [found] = browser.contexts()[0]?.pages() ?? []
    if (!found) await browser.close()
    return found
  })
  return page.on('dialog', () => {}) // without a listener Playwright would answer the question before closing
}

async function until<T>(
  what: string,
  read: () => T | undefined | false | Promise<T | undefined>,
): Promise<T> {
  for (const deadline = Date.now() + WAIT_MS; Date.now() < deadline; await delay(20)) {
    const value = await read()
    if (value) return value
  }
  throw new Error(`Waited in vain for ${what}`)
}
