/** Writing a stored file: the old content stays whole until the new one is on the disk, whatever happens between. */
import { randomBytes } from 'node:crypto'
import * as fs from 'node:fs'
import { dirname, join } from 'node:path'
import { movePath } from './movePath.ts'

export interface StoredFileOptions {
  /** Rights of a file that is new, or that must be private whatever it was before. */
  mode?: number
  /**
   * Asked right before the new text takes the old one's place, which a no keeps. Where the disk can hold the old file
   * besides, it is asked of that once more, for whoever has written into it until the last moment.
   */
  isWanted?(path: string): boolean
}

/**
 * Writes a temporary sibling and moves it over the target. The rights of an existing file are kept, and a link
 * stays a link: its target is written. Throws what the disk says (ENOSPC, EACCES); the old file is then untouched.
 */
export function writeStoredFile(
  path: string,
  data: string | Uint8Array,
  options: StoredFileOptions = {},
): void {
  const { target, sibling, mode } = placeFor(path, options)
  try {
    const file = fs.openSync(sibling, 'wx', mode ?? 0o666)
    try {
      // The mode given to `open` is narrowed by the process's umask; an existing file's rights are to be exact.
      // Shared folders refuse any change of rights, but give all their files the same ones.
      if (mode !== undefined && (fs.fstatSync(file).mode & 0o777) !== mode) fs.fchmodSync(file, mode)
      fs.writeFileSync(file, data)
      fs.fsyncSync(file)
    } finally {
      fs.closeSync(file)
    }
    if (options.isWanted) replaceIf(options.isWanted, sibling, target)
    else movePath(sibling, target)
  } catch (error) {
    fs.rmSync(sibling, { force: true })
    throw error
  }
}

function replaceIf(isWanted: (path: string) => boolean, sibling: string, target: string): void {
  const old = siblingOf(target)
  try {
    fs.linkSync(target, old)
  } catch {
    // The file is new, or the disk knows no second names.
  }
  try {
    if (isWanted(target)) {
      movePath(sibling, target)
      if (fs.existsSync(old) && !isWanted(old)) movePath(old, target)
    }
  } finally {
    for (const left of [sibling, old]) fs.rmSync(left, { force: true })
  }
}

/**
 * The same for a long file, piece by piece, while the program goes on. `isWanted` is asked at the end: something newer may
 * have been written in the meantime.
 */
export async function writeStoredPieces(
  path: string,
  pieces: Iterable<string>,
  isWanted: () => boolean,
): Promise<void> {
  const { target, sibling, mode } = placeFor(path)
  try {
    const file = await fs.promises.open(sibling, 'wx', mode ?? 0o666)
    try {
      if (mode !== undefined && ((await file.stat()).mode & 0o777) !== mode) await file.chmod(mode)
      await file.writeFile(pieces)
      await file.sync()
    } finally {
      await file.close()
    }
    if (isWanted()) movePath(sibling, target)
  } finally {
    fs.rmSync(sibling, { force: true })
  }
}

/** The same for a record, as JSON indented by two blanks. */
export function writeStoredJson(path: string, value: unknown): void {
  writeStoredFile(path, `${JSON.stringify(value, null, 2)}\n`)
}

export const isTemporarySibling = (name: string): boolean => /^\.[0-9a-f]{16}\.tmp$/.test(name)

function placeFor(path: string, options: StoredFileOptions = {}) {
  const target = realTarget(path)
  fs.mkdirSync(dirname(target), { recursive: true })
  return { target, sibling: siblingOf(target), mode: options.mode ?? existingMode(target) }
}

/** Without the file's own name, which may be as long as a name can be. */
const siblingOf = (path: string) => join(dirname(path), `.${randomBytes(8).toString('hex')}.tmp`)

function realTarget(path: string): string {
  try {
    return fs.realpathSync(path)
  } catch {
    return path // the file is new
  }
}

function existingMode(path: string): number | undefined {
  const stat = fs.statSync(path, { throwIfNoEntry: false })
  return stat && stat.mode & 0o777
}
