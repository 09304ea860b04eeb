/** Unpacks ZIP and gzipped tar archives. All entries are tested before anything is written. */
import { createWriteStream } from 'node:fs'
import { mkdir, open } from 'node:fs/promises'
import { dirname, join, win32 } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { say } from '../../base/say.ts'

const GZIP_MAGIC = 0x1f8b
/** Several times what a compiler for one kind of board takes. A few megabytes can unpack to more than the disk has. */
const MAX_UNPACKED_GB = 2
const MAX_ENTRIES = 100_000

interface Entry {
  name: string
  bytes: number
}

interface Format {
  entries(archive: string): Promise<Entry[]>
  unpack(archive: string, folder: string): Promise<void>
}

/**
 * Keeps the permission bits that the archive stores. Throws a message for the user. One whose digest was right
 * `isVerified`, and may be as large as an SDK.
 */
export async function extractArchive(archive: string, folder: string, isVerified = false): Promise<void> {
  const format = (await isGzipped(archive)) ? tarFormat : zipFormat
  const entries = await format.entries(archive).catch(() => undefined)
  if (!entries?.every(({ name }) => staysInside(name)))
    throw new Error(say('plugins.archive.invalid', { path: archive }))
  const bytes = entries.reduce((sum, entry) => sum + entry.bytes, 0)
  if (!isVerified && (bytes > MAX_UNPACKED_GB * 2 ** 30 || entries.length > MAX_ENTRIES))
    throw new Error(
      say('plugins.archive.tooLarge', { path: archive, gb: MAX_UNPACKED_GB, files: MAX_ENTRIES }),
    )
  try {
    await mkdir(folder, { recursive: true })
    await format.unpack(archive, folder)
  } catch (cause) {
    throw new Error(say('plugins.archive.failed', { path: archive }), { cause })
  }
}

// The readers are loaded on first use: most runs of the program unpack nothing.
const tarFormat: Format = {
  async entries(file) {
    const { list } = await import('tar')
    const entries: Entry[] = []
    await list({
      file,
      strict: true,
      onReadEntry: ({ path, size }) => entries.push({ name: path, bytes: size }),
    })
    return entries
  },
  async unpack(file, cwd) {
    const { extract } = await import('tar')
    await extract({ file, cwd, strict: true, preserveOwner: false })
  },
}

const zipFormat: Format = {
  // What unpacks to more than it declares fails in the reader.
  async entries(archive) {
    const zip = await openZip(archive)
    return Array.fromAsync(zip.eachEntry(), ({ fileName, uncompressedSize }) => ({
      name: fileName,
      bytes: uncompressedSize,
    }))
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
