/** For tests: a fresh folder for each test, which is also the user's data folder while the test runs. */
import { mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'

/** Call it inside a test or a `beforeEach`; the folder is removed when that test ends. */
export function useTemporaryFolder(): string {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'larkspan-engine-')))
  vi.stubEnv('APPDATA', folder)
  onTestFinished(() => {
    vi.unstubAllEnvs()
    rmSync(folder, { recursive: true, force: true })
  })
  return folder
}
