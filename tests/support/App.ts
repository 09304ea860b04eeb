/** The whole program as a user has it: the real core process, headless, and its page in Chromium. */
import type { AppConfig } from '@larkspan/core/settings/AppConfig.ts'
import type { RoreruzOZI, ToolchainAPI } from '@larkspan/page-bridge/buildBridge.ts'
import { findBrowser } from '@larkspan/shell/browser/findBrowser.ts'
import { type Browser, chromium, type Page } from 'playwright-core'
import { Home } from './Home.ts'
import { Program, type ProgramOptions } from './Program.ts'

declare global {
  /** Inside `page.evaluate`. */
  const roreruzOZI: RoreruzOZI
  const toolchainAPI: ToolchainAPI
}

/** It beeps, and is allowed without a question, as the real window's microphone is. */
const FAKE_MICROPHONE = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream']

export interface AppOptions extends Pick<ProgramOptions, 'command' | 'env'> {
  /** One that the test has filled, or that an earlier run has used; else a new one. */
  home?: Home
  /** Such as `{ language: 'zh-CN', theme: 'dark', extra: { … } }`; without them it is a first start, in English. */
  settings?: Partial<AppConfig>
  viewport?: { width: number; height: number }
}

export interface App {
  home: Home
  program: Program
  browser: Browser
  page: Page
  /** The exceptions that the page has not caught. */
  pageErrors: Error[]
  /** Closes the page, quits the program and removes its home folder. */
  stop(): Promise<void>
}

/** Resolves when the page is drawn and the core answers it. Tests use `testApp`, which also stops it. */
export async function startApp(options: AppOptions = {}): Promise<App> {
  const { home = new Home(), settings, command, env, viewport = { width: 1400, height: 900 } } = options
  if (settings) home.writeSettings(settings)
  const program = new Program(home, { command, env })
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    args: FAKE_MICROPHONE,
    // Every user's browser keeps the pages that were left.
    ignoreDefaultArgs: ['--disable-back-forward-cache'],
  })
  const stop = async () => {
    await browser.close()
    await program.stop()
    home.remove()
  }
  try {
    const permissions = ['clipboard-read', 'clipboard-write']
    const page = await (await browser.newContext({ viewport, permissions })).newPage()
    const pageErrors: Error[] = []
    page.on('pageerror', (error) => pageErrors.push(error))
    await page.goto(await program.address())
    await untilReady(page)
    return { home, program, browser, page, pageErrors, stop }
  } catch (error) {
    await stop()
    throw error
  }
}

/** Waits, also after a reload, until the page is drawn and the core answers it. */
export async function untilReady(page: Page): Promise<void> {
  await page.locator('#root > *').first().waitFor({ state: 'attached' })
  await page.evaluate(() => roreruzOZI.windowControls.getState())
}
