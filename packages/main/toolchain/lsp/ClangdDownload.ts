/** clangd for users who have none: its official release, fetched once for each start, and whole or not at all. */
import { chmod } from 'node:fs/promises'
import { join } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import type { ClangdStatus } from '@larkspan/core/types/lsp.ts'
import type { PluginDependency } from '@larkspan/core/types/plugin.ts'
import { isFile } from '@larkspan/system/lookAround.ts'
import { sendToPage } from '../../base/events.ts'
import { say } from '../../base/say.ts'
import { installDependency } from '../plugins/dependencies.ts'
import { findDependency, OURSELVES } from '../plugins/dependencyPlaces.ts'

const VERSION = '22.1.6'

function archiveFor(system: string, sha256: string) {
  const releases = 'https://github.com/clangd/clangd/releases/download'
  return { url: `${releases}/${VERSION}/clangd-${system}-${VERSION}.zip`, sha256 }
}
const windows = archiveFor('windows', 'ce54f16e0b4fd76d450eeda9664420b195360b73febcfe40e661108fa57f2ce1')
const mac = archiveFor('mac', '631aef462556cbd74e0ebaae1778a38d1997d0ba3371652ca54f82652a179e7d')
const linux = archiveFor('linux', 'a9c77443af2e447ed467e84771848d3a6ac1c56f84bcfcde717e66318de77cfa')

type Downloads = NonNullable<PluginDependency['platforms']>

/** There is none for Linux on ARM. Windows on ARM runs the one for x64. */
export const CLANGD_DOWNLOADS: Downloads = {
  'win32-x64': windows,
  'win32-arm64': windows,
  'darwin-x64': mac,
  'darwin-arm64': mac,
  'linux-x64': linux,
}

export const CLANGD = process.platform === 'win32' ? 'clangd.exe' : 'clangd'

/** It finds its headers beside it, so the archive's folder stays whole. */
export const fetchedClangd = (): string =>
  join(findDependency('clangd', OURSELVES) ?? '', `clangd_${VERSION}`, 'bin', CLANGD)

export class ClangdDownload {
  readonly #downloads: Downloads
  #attempt: { stop: AbortController; hasCome: Promise<boolean> } | undefined
  #status: ClangdStatus = { state: 'coming', received: 0, total: 0 }

  constructor(downloads: Downloads) {
    this.#downloads = downloads
  }

  /** Answers whether clangd has come. All calls share one attempt, and each has the page shown how it stands. */
  async fetch(): Promise<boolean> {
    if (this.#attempt) this.#tell(this.#status)
    else {
      const stop = new AbortController()
      this.#attempt = { stop, hasCome: this.#install(stop.signal) }
    }
    const hasCome = await this.#attempt.hasCome
    if (!hasCome || isFile(fetchedClangd())) return hasCome
    // An antivirus program has taken it away, and would again.
    this.#tell({ state: 'missing', reason: say('clangd.cancelled') })
    return false
  }

  /** Resolves when nothing is left of a download that was under way. The next `fetch` does not begin another. */
  async cancel(): Promise<void> {
    this.#attempt?.stop.abort()
    await this.#attempt?.hasCome
  }

  /** Lets the next `fetch` begin anew. */
  async forget(): Promise<void> {
    await this.cancel()
    this.#attempt = undefined
  }

  async #install(signal: AbortSignal): Promise<boolean> {
    const download = this.#downloads[`${process.platform}-${process.arch}`]
    if (!download) {
      this.#tell({ state: 'missing', reason: say('clangd.installYourself') })
      return false
    }
    this.#tell({ state: 'coming', received: 0, total: 0 })
    try {
      await installDependency(
        OURSELVES,
        { name: 'clangd', unzip: true, ...download },
        {
          signal,
          onProgress: (_percent, received, total) => this.#tell({ state: 'coming', received, total }),
        },
      )
      await chmod(fetchedClangd(), 0o755)
      return true
    } catch (error) {
      const reason = signal.aborted
        ? say('clangd.cancelled')
        : say('clangd.failed', { reason: errorText(error) })
      console.warn('[LS Bridge]', reason)
      this.#tell({ state: 'missing', reason })
      return false
    }
  }

  #tell(status: ClangdStatus): void {
    this.#status = status
    sendToPage('lsp:clangd', status)
  }
}
