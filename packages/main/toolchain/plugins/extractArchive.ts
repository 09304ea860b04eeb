/** Unpacks ZIP and gzipped tar archives. Every entry's name is tested before anything is written. */
import { createWriteStream } from 'node:fs'
import { mkdir, open } from 'node:fs/promises'
import { dirname, join, win32 } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { say } from '../../base/say.ts'

const GZIP_MAGIC = 0x1f8b

interface Format {
  entryNames(archive: string): Promise<string[]>
  unpack(archive: string, folder: string): Promise<void>
}

/** Keeps the permission bits that the archive stores. Throws a message for the user. */
export async function extractArchive(archive: string, folder: string): Promise<void> {
  const format = (await isGzipped(archive)) ? tarFormat : zipFormat
  const names = await format.entryNames(archive).catch(() => undefined)
  if (!names?.every(staysInside)) throw new Error(say('plugins.archive.invalid', { path: archive }))
  try {
    await mkdir(folder, { recursive: true })
    await format.unpack(archive, folder)
  } catch (cause) {
    throw new Error(say('plugins.archive.failed', { path: archive }), { cause })
  }
}

// The readers are loaded on first use: most runs of the program unpack nothing.
const tarFormat: Format = {
  async entryNames(file) {
    const { list } = await import('tar')
    const names: string[] = []
    await list({ file, strict: true, onReadEntry: ({ path }) => names.push(path) })
    return names
  },
  async unpack(file, cwd) {
    const { extract } = await import('tar')
    await extract({ file, cwd, strict: true, preserveOwner: false })
  },
}

const zipFormat: Format = {
  async entryNames(archive) {
    const zip = await openZip(archive)
    return Array.fromAsync(zip.eachEntry(), ({ fileName }) => fileName)
  },
  async unpack(archive, folder) {
    const zip = await openZip(archive)
    for await (const entry of zip.eachEntry()) {
      const path = join(folder, entry.fileName)
      const isFolder = entry.fileName.endsWith('/')
      await mkdir(isFolder ? path : dirname(path), { recursive: true })
      if (isFolder) continue
      const mode = (entry.externalFileAttributes >>> 16) & 0o777 || 0o666
      await pipeline(await zip.openReadStreamPromise(entry), createWriteStream(path, { mode }))
    }
  },
}

async function openZip(archive: string) {
  const { openPromise } = await import('yauzl')
  return openPromise(archive)
}

async function isGzipped(archive: string): Promise<boolean> {
  await using file = await open(archive)
  const { buffer } = await file.read(Buffer.alloc(2), 0, 2)
  return buffer.readUInt16BE() === GZIP_MAGIC
}

/** Judged by the rules of Windows, which take in those of the other systems. */
function staysInside(name: string): boolean {
  return !win32.parse(name).root && !name.split(/[\\/]/).includes('..')
}
