/** The sources of a product's firmware, and whether they have changed. */
import { basename, dirname, join, relative, sep } from 'node:path'
import { PACKAGE_FOLDER } from '@larkspan/core/product/hardwarePackage.ts'
import { fnv1a } from '@larkspan/core/text/fnv1a.ts'
import { resolveSketchDir } from '@larkspan/engine/sketch/sketchPaths.ts'
import { statOf, walkFiles } from '@larkspan/system/lookAround.ts'
import { otherBoardOf } from '../toolchain/arduino/compile/firmwareOrigins.ts'
import { contentHash } from './contentHash.ts'
import { artifactNames, isSourceName } from './package/packageSources.ts'

/** Firmware is stale when a source is newer by more than this: file systems round their times. */
const FRESH_WITHIN_MS = 1000

const MAX_DEPTH = 6
const SOURCE = /\.(ino|h|hpp|hh|c|cpp|cc|cxx|s|asm)$/i

export interface FirmwareFile {
  /** Relative to the sketch's folder, with forward slashes. */
  rel: string
  size: number
  mtime: number
}

export function firmwareFiles(root: string): FirmwareFile[] {
  const folder = resolveSketchDir(root)
  // With the sketch in the project's own folder, the package's copies would count as newer sources.
  const copies = join(root, PACKAGE_FOLDER) + sep
  return [...walkFiles(folder, MAX_DEPTH, isSourceName)].flatMap((path) => {
    const stat =
      SOURCE.test(path) && isSourceName(basename(path)) && !path.startsWith(copies) ? statOf(path) : undefined
    return stat?.isFile()
      ? { rel: relative(folder, path).replaceAll(sep, '/'), size: stat.size, mtime: stat.mtimeMs }
      : []
  })
}

/** 0 without sources. */
const newestFirmwareSourceMtime = (root: string): number =>
  firmwareFiles(root).reduce((newest, { mtime }) => Math.max(newest, mtime), 0)

/** Which of these files of `build` were made before the newest source. */
export function staleFirmware(root: string, names: string[]): string[] {
  const editedAt = newestFirmwareSourceMtime(root)
  const builtAt = (name: string) => statOf(join(root, 'build', name))?.mtimeMs ?? Infinity
  return names.filter((name) => editedAt - builtAt(name) > FRESH_WITHIN_MS)
}

/**
 * Whether any source has come into the project, or left its folder, after this file of `build`. What is copied in keeps
 * the time of its last edit.
 */
function isOlderHere(root: string, name: string): boolean {
  const arrivalOf = (path: string) => {
    const stat = statOf(path)
    return stat && Math.max(stat.mtimeMs, stat.ctimeMs)
  }
  const builtAt = arrivalOf(join(root, 'build', name)) ?? Infinity
  const folder = resolveSketchDir(root)
  const sources = firmwareFiles(root).map(({ rel }) => join(folder, rel))
  // A folder's time tells of a deleted source; the project's own also changes with everything else in it.
  const folders = new Set(sources.map(dirname).filter((path) => relative(root, path)))
  return [...sources, ...folders].some((path) => (arrivalOf(path) ?? 0) - builtAt > FRESH_WITHIN_MS)
}

/** Whether the project has firmware, but none of today's sources and for its board; or whether one file is not of today's. */
export function isBuildOld(root: string, file?: string): boolean {
  if (file) return isOlderHere(root, basename(file))
  const names = artifactNames(root) ?? []
  const stale = staleFirmware(root, names)
  return names.length > 0 && names.every((name) => stale.includes(name) || otherBoardOf(root, name))
}

/** Changes when a source is added, removed, moved or edited, and stays in a copy; empty without sources. */
export function firmwareFingerprint(root: string): string {
  const folder = resolveSketchDir(root)
  return fingerprintOf(firmwareFiles(root), ({ rel, size }) => `${rel}:${contentHash(folder, rel) ?? size}`)
}

/** As evidence had it before it went by content. */
export const timedFirmwareFingerprint = (root: string): string =>
  fingerprintOf(firmwareFiles(root), ({ rel, size, mtime }) => `${rel}:${size}:${Math.round(mtime)}`)

const fingerprintOf = (files: FirmwareFile[], keyOf: (file: FirmwareFile) => string) =>
  files.length === 0 ? '' : fnv1a(files.map(keyOf).sort().join(''))
