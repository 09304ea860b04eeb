/** Copying a build's firmware into the project's `build` folder. Each file arrives whole, or is reported as skipped. */
import { copyFileSync, mkdirSync, rmSync, utimesSync } from 'node:fs'
import { basename, dirname, extname, join, relative, resolve, sep } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import { isFolder, statOf, walkFiles } from '@larkspan/system/lookAround.ts'
import { movePath } from '@larkspan/system/movePath.ts'
import { assertNoSymlinkEscape } from '@larkspan/system/pathGuard.ts'
import { listSkipped } from '../../../base/listSkipped.ts'
import { say } from '../../../base/say.ts'

const ENDINGS = ['.hex', '.bin', '.elf']
const MAX_FILES = 100
const MAX_FILE_MB = 32
const MAX_TOTAL_MB = 256
const MB = 1024 * 1024

export interface ArtifactCopyReport {
  /** Relative to the build folder, with forward slashes. */
  copied: string[]
  skipped: { path: string; reason: string }[]
  targetDir: string
  /** The build had written nothing, so the newest firmware of an earlier one was taken. */
  usedCacheFallback: boolean
}

interface Artifact {
  path: string
  size: number
  mtimeMs: number
}

/**
 * Copies the firmware files written since `sinceMs`, from the folder and `maxDepth` levels below it: without limits only
 * where the user has asked for them. Never throws.
 */
export function copyFirmwareArtifacts(
  buildDir: string,
  projectPath: string,
  { maxDepth = 0, sinceMs = 0, hasLimits = true } = {},
): ArtifactCopyReport {
  const targetDir = resolve(projectPath, 'build')
  const report: ArtifactCopyReport = { copied: [], skipped: [], targetDir, usedCacheFallback: false }
  const obstacle = folderObstacle(buildDir, targetDir)
  if (obstacle) return { ...report, skipped: [{ path: buildDir, reason: obstacle }] }

  const all = findArtifacts(buildDir, maxDepth)
  const recent = all.filter(({ mtimeMs }) => mtimeMs >= sinceMs)
  report.usedCacheFallback = recent.length === 0 && all.length > 0
  let totalBytes = 0
  for (const artifact of report.usedCacheFallback ? newestOfEachKind(all) : recent) {
    const path = relative(buildDir, artifact.path).replaceAll(sep, '/')
    const reason =
      (hasLimits ? limitPassed(artifact.size, totalBytes, report.copied.length) : undefined) ??
      copyWhole(artifact.path, join(targetDir, path), projectPath)
    if (reason) report.skipped.push({ path, reason })
    else {
      report.copied.push(path)
      totalBytes += artifact.size
    }
  }
  return report
}

/** The report as lines of a build's output. */
export function describeCopy({ copied, skipped, usedCacheFallback }: ArtifactCopyReport): string {
  const copiedLine = say(usedCacheFallback ? 'firmware.copiedFromCache' : 'firmware.copied', {
    count: copied.length,
  })
  const skippedLine = say('firmware.skipped', { count: skipped.length, list: listSkipped(skipped) })
  return (copied.length > 0 ? `\n${copiedLine}\n` : '') + (skipped.length > 0 ? `${skippedLine}\n` : '')
}

function folderObstacle(buildDir: string, targetDir: string): string | undefined {
  // A project that was renamed or deleted during the build must not come back as a folder with only firmware in it.
  if (!isFolder(dirname(targetDir))) return say('firmware.skip.noProject')
  const stat = statOf(buildDir)
  if (!stat) return say('firmware.skip.folderGone')
  if (!stat.isDirectory()) return say('firmware.skip.notFolder')
  return resolve(buildDir) === targetDir ? say('firmware.skip.sameFolder') : undefined
}

const kindOf = (path: string) => extname(path).toLowerCase()

function findArtifacts(buildDir: string, maxDepth: number): Artifact[] {
  const isVisible = (name: string) => !name.startsWith('.') && name !== 'node_modules'
  return [...walkFiles(buildDir, maxDepth, isVisible)].flatMap((path) => {
    const stat = ENDINGS.includes(kindOf(path)) && isVisible(basename(path)) ? statOf(path) : undefined
    return stat?.isFile() ? { path, size: stat.size, mtimeMs: stat.mtimeMs } : []
  })
}

function newestOfEachKind(artifacts: Artifact[]): Artifact[] {
  // The image with the bootloader is written last, and cannot be uploaded through that bootloader.
  const hasBootloader = ({ path }: Artifact) => Number(path.includes('.with_bootloader.'))
  const ranked = artifacts.toSorted((a, b) => hasBootloader(a) - hasBootloader(b) || b.mtimeMs - a.mtimeMs)
  return ENDINGS.flatMap((ending) => ranked.find(({ path }) => kindOf(path) === ending) ?? [])
}

function limitPassed(bytes: number, bytesBefore: number, filesBefore: number): string | undefined {
  if (filesBefore >= MAX_FILES) return say('firmware.skip.tooMany', { count: MAX_FILES })
  if (bytes > MAX_FILE_MB * MB) return say('firmware.skip.tooBig', { megabytes: MAX_FILE_MB })
  if (bytesBefore + bytes > MAX_TOTAL_MB * MB)
    return say('firmware.skip.tooMuch', { megabytes: MAX_TOTAL_MB })
  return undefined
}

/** Answers why it failed, if it did. */
function copyWhole(source: string, target: string, projectPath: string): string | undefined {
  const sibling = `${target}.part-${process.pid}-${Math.random().toString(36).slice(2, 8)}`
  try {
    assertNoSymlinkEscape(projectPath, target)
    mkdirSync(dirname(target), { recursive: true })
    try {
      copyFileSync(source, sibling)
      // Windows keeps the source's time, and whoever looks for the newest firmware would pass this one over.
      utimesSync(sibling, new Date(), new Date())
      movePath(sibling, target)
    } finally {
      rmSync(sibling, { force: true })
    }
    return undefined
  } catch (error) {
    return say('firmware.skip.failed', { reason: errorText(error) })
  }
}
