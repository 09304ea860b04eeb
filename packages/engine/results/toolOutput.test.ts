import * as fs from 'node:fs'
import { basename, join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import {
  cleanupToolOutputs,
  getToolOutputsDir,
  isManagedOutputPath,
  truncateToolOutput,
  writeToolOutput,
} from './toolOutput.ts'

let dataFolder: string
beforeEach(() => {
  dataFolder = tempFolder()
  vi.stubEnv('APPDATA', dataFolder)
  return vi.unstubAllEnvs
})
const savedFiles = () => fs.readdirSync(getToolOutputsDir())

test('a long output keeps both ends and names one private file that holds all of it', () => {
  expect(truncateToolOutput('123456789', 9)).toBe('123456789')
  expect(savedFiles()).toEqual([])

  const shown = truncateToolOutput('1234567890', 9, 'my tool/x')
  const path = join(getToolOutputsDir(), savedFiles()[0]!)
  expect(shown.split('\n')).toEqual(['12345', expect.stringContaining(path), '7890'])
  expect(basename(path)).toMatch(/^[a-z\d]+_[a-z\d]{6}_my_tool_x\.txt$/)
  expect(fs.readFileSync(path, 'utf8')).toBe('1234567890')
  if (process.platform !== 'win32') expect(fs.statSync(path).mode & 0o077).toBe(0)

  expect(truncateToolOutput('1234567890', 9, 'my tool/x')).toBe(shown)
  expect(savedFiles()).toHaveLength(1)
})

test('an output that is cut once more still names the file that holds all of it', () => {
  const text = '1234567890'.repeat(100)
  const told = `CMD OK (exit 0):\n${truncateToolOutput(text, 900)}`
  expect(truncateToolOutput(told, 300)).toContain(savedFiles()[0])
  const shown = truncateToolOutput(told, 500)
  const path = join(getToolOutputsDir(), savedFiles()[0]!)
  expect(shown).toMatch(/ 1000 /)
  expect(shown).toContain(path)
  expect(fs.readFileSync(path, 'utf8')).toBe(text)
})

test('no cut goes through an emoji', () => {
  expect(truncateToolOutput('😀'.repeat(20), 6).isWellFormed()).toBe(true)
})

test('a folder that was removed is made again', () => {
  writeToolOutput('terminal', 'log')
  fs.rmSync(getToolOutputsDir(), { recursive: true })
  expect(fs.readFileSync(writeToolOutput('terminal', 'log'), 'utf8')).toBe('log')
})

test('where nothing can be written the output is still cut', () => {
  fs.writeFileSync(join(dataFolder, 'Pelorand'), '')
  expect(truncateToolOutput('abcdef', 1)).toBe('a\n... (truncated, 6 total chars)\n')
})

test('only paths inside the folder are managed', () => {
  const folder = getToolOutputsDir()
  const inside = [folder, `${folder}/x/../a.txt`]
  const outside = [`${folder}-old/a.txt`, `${folder}/../config.json`]
  expect([...inside, ...outside].filter(isManagedOutputPath)).toEqual(inside)
})

test('the clean-up deletes files older than a day and leaves folders', () => {
  const folder = getToolOutputsDir()
  fs.mkdirSync(join(folder, 'folder'))
  fs.writeFileSync(join(folder, 'old'), '')
  fs.writeFileSync(join(folder, 'young'), '')
  for (const [name, hours] of Object.entries({ folder: 25, old: 25, young: 23 })) {
    const time = new Date(Date.now() - hours * 3_600_000)
    fs.utimesSync(join(folder, name), time, time)
  }
  cleanupToolOutputs()
  expect(savedFiles().sort()).toEqual(['folder', 'young'])
})
