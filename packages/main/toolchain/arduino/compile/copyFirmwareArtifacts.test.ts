import { statSync, symlinkSync, truncateSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { listNames } from '@larkspan/system/lookAround.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { copyFirmwareArtifacts, describeCopy } from './copyFirmwareArtifacts.ts'

/** A build folder whose files were written at these seconds. */
function builtAt(times: Record<string, number>): string {
  const folder = tempFolder(Object.fromEntries(Object.keys(times).map((name) => [name, name])))
  for (const [name, seconds] of Object.entries(times)) utimesSync(join(folder, name), seconds, seconds)
  return folder
}

test("copies this build's firmware, one level deep, as new files", () => {
  const build = builtAt({
    'a.hex': 20,
    'old.elf': 5,
    'a.o': 20,
    '.b.hex': 20,
    'x/a.BIN': 20,
    'x/y/a.bin': 20,
  })
  const project = tempFolder()
  const report = copyFirmwareArtifacts(build, project, { maxDepth: 1, sinceMs: 10_000 })
  expect([report.copied.sort(), report.usedCacheFallback]).toEqual([['a.hex', 'x/a.BIN'], false])
  expect(statSync(join(project, 'build/a.hex')).mtimeMs).toBeGreaterThan(20_000)
})

test('after a build that wrote nothing, takes the newest of each kind, without the bootloader', () => {
  const build = builtAt({ 'old.hex': 1, 'a.hex': 2, 'a.with_bootloader.hex': 3, 'a.elf': 2 })
  const report = copyFirmwareArtifacts(build, tempFolder(), { sinceMs: 10_000 })
  expect(report.copied).toEqual(['a.hex', 'a.elf'])
  expect(describeCopy(report)).toContain('2 个，缓存命中')
})

test('skips what is too big, and writes nothing through a link that leaves the project', () => {
  const build = builtAt({ 'a.hex': 1, 'big.elf': 1 })
  truncateSync(join(build, 'big.elf'), 33 * 1024 * 1024)
  const [project, outside] = [tempFolder(), tempFolder()]
  symlinkSync(outside, join(project, 'build'))
  expect(describeCopy(copyFirmwareArtifacts(build, project))).toMatch(
    /^固件产物跳过 2 个（a.hex：复制失败：Access denied.*；big.elf：单文件超过上限（32MB））\n$/,
  )
  expect(listNames(outside)).toEqual([])
  expect(copyFirmwareArtifacts(build, tempFolder(), { hasLimits: false }).copied).toEqual([
    'a.hex',
    'big.elf',
  ])
})

test('does not bring back a project that has gone during the build', () => {
  const workspace = tempFolder()
  expect(copyFirmwareArtifacts(builtAt({ 'a.hex': 1 }), join(workspace, 'Gone')).skipped).toHaveLength(1)
  expect(listNames(workspace)).toEqual([])
})
