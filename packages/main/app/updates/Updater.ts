/** Looks for a newer release, fetches it, and installs it when the program quits. The page hears of each step. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { UpdateCheck, UpdateStatus } from '@larkspan/core/channels/app.ts'
import { errorText } from '@larkspan/core/result.ts'
import manifest from '../../../../package.json' with { type: 'json' }
import { sendToPage, untilPageListens } from '../../base/events.ts'
import { resourcesFolder } from '../../base/folders.ts'
import { say } from '../../base/say.ts'
import { getExtra, setExtra } from '../../base/settings/store.ts'
import { type Release, readFeed } from './readFeed.ts'
import { installRelease, stageRelease } from './stageRelease.ts'

const FIRST_CHECK_MS = 5_000

const tell = (status: UpdateStatus) => sendToPage('update:status', status)
const isSkipped = (version: string) => getExtra('skippedVersion') === version

export class Updater {
  readonly #version: string
  readonly #readPublicKey: () => string
  readonly #stopping = new AbortController()
  #offered?: Release
  #downloading?: Promise<void>
  /** The version that is ready to start. */
  #staged?: string

  constructor(version: string, readPublicKey: () => string) {
    this.#version = version
    this.#readPublicKey = readPublicKey
  }

  /** Without a feed nobody is troubled until they ask. */
  async checkSoon(): Promise<void> {
    if (!getExtra('updateFeedUrl')) return
    await untilPageListens()
    setTimeout(() => this.check(), FIRST_CHECK_MS).unref()
  }

  /** A newer release starts downloading at once. Never rejects. */
  async check(): Promise<UpdateCheck> {
    tell({ status: 'checking', message: '' })
    try {
      const feed = getExtra('updateFeedUrl').trim()
      if (!feed) throw new Error(say('update.noFeed'))
      const release = await readFeed(feed, this.#readPublicKey(), this.#stopping.signal)
      const { version, notes } = release
      const order = version.localeCompare(this.#version, 'en', { numeric: true })
      if (order <= 0 || isSkipped(version)) {
        tell({
          status: 'up-to-date',
          version,
          message: order < 0 ? say('update.older', { version, own: this.#version }) : '',
        })
        return 'up-to-date'
      }
      this.#offered = release
      tell({ status: 'available', version, notes })
      void this.download()
      return 'available'
    } catch (error) {
      this.#fail(error)
      return 'error'
    }
  }

  /** Of the release that the last check found. Never rejects. */
  download(): Promise<void> {
    if (!this.#offered) return Promise.resolve()
    this.#downloading ??= this.#stage(this.#offered).finally(() => {
      this.#downloading = undefined
    })
    return this.#downloading
  }

  skip(version: string): void {
    if (!version) return
    setExtra('skippedVersion', version)
    console.log(`[AutoUpdater] 用户跳过版本 ${version}（本次退出不再自动安装）`)
    tell({ status: 'up-to-date' })
  }

  get canInstall(): boolean {
    return this.#staged !== undefined && !isSkipped(this.#staged)
  }

  /** Ends a download that is under way, and installs what is ready. */
  async stop(): Promise<void> {
    this.#stopping.abort()
    if (this.#staged && this.canInstall) installRelease(this.#staged, this.#version)
    await this.#downloading
  }

  async #stage(release: Release): Promise<void> {
    const { version, notes } = release
    const tellUnlessSkipped = (status: UpdateStatus) => isSkipped(version) || tell(status)
    this.#staged = undefined
    try {
      await stageRelease(release, {
        signal: this.#stopping.signal,
        onProgress: (percent) => tellUnlessSkipped({ status: 'downloading', percent: percent ?? 0 }),
      })
      this.#staged = version
      tellUnlessSkipped({ status: 'downloaded', version, notes })
    } catch (error) {
      this.#fail(error)
    }
  }

  #fail(error: unknown): void {
    if (this.#stopping.signal.aborted) return
    console.warn('[AutoUpdater] Error:', errorText(error))
    tell({ status: 'error', message: errorText(error) })
  }
}

export const updater = new Updater(manifest.version, () =>
  readFileSync(join(resourcesFolder, 'update-key.pub'), 'utf8'),
)
