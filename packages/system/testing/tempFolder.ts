import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { onTestFinished } from 'vitest'

/** A folder that lasts for the running test, with files by their relative paths; a path ending in "/" is a folder. */
export function tempFolder(files: Record<string, string | Uint8Array> = {}): string {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'larkspan-')))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }))
  for (const [path, content] of Object.entries(files)) {
    const isFolder = path.endsWith('/')
    mkdirSync(join(folder, isFolder ? path : dirname(path)), { recursive: true })
    if (!isFolder) writeFileSync(join(folder, path), content)
  }
  return folder
}
