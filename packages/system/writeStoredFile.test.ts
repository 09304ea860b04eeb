import nodeFs, * as fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { tempFolder } from './testing/tempFolder.ts'
import { writeStoredFile } from './writeStoredFile.ts'

let folder: string
beforeEach(() => void (folder = tempFolder()))

test('a script stays executable and a link stays a link', () => {
  const script = join(folder, 'tool.sh')
  const link = join(folder, 'link.sh')
  fs.writeFileSync(script, 'old')
  fs.chmodSync(script, 0o755) // whatever umask is set
  fs.symlinkSync('tool.sh', link)
  writeStoredFile(link, 'new')
  expect(fs.lstatSync(link).isSymbolicLink()).toBe(true)
  expect(fs.readFileSync(script, 'utf8')).toBe('new')
  expect(fs.statSync(script).mode & 0o777).toBe(0o755)
})

test('a file can be saved in a shared folder, where no rights can be changed', () => {
  const refuse = vi.spyOn(nodeFs, 'fchmodSync').mockImplementation(() => {
    throw new Error('EPERM')
  })
  syncBuiltinESMExports()
  onTestFinished(() => {
    refuse.mockRestore()
    syncBuiltinESMExports()
  })
  const path = join(folder, 'sketch.ino')
  for (const text of ['old', 'new']) writeStoredFile(path, text)
  expect(fs.readFileSync(path, 'utf8')).toBe('new')
})

test('a file with the longest possible name can be written', () => {
  const path = join(folder, '长'.repeat(85))
  writeStoredFile(path, 'text')
  expect(fs.readFileSync(path, 'utf8')).toBe('text')
})

test('what somebody writes while their file is being replaced is kept', () => {
  const path = join(folder, 'log.txt')
  fs.writeFileSync(path, 'old')
  const isWanted = (at: string) => {
    const isAsSeen = fs.readFileSync(at, 'utf8') === 'old'
    fs.appendFileSync(at, ' and more')
    return isAsSeen
  }
  writeStoredFile(path, 'new', { isWanted })
  expect(fs.readFileSync(path, 'utf8')).toMatch(/^old and more/)
  expect(fs.readdirSync(folder)).toEqual(['log.txt'])
})

test('a write that fails leaves the old file and no litter', () => {
  fs.mkdirSync(join(folder, 'taken', 'inside'), { recursive: true })
  expect(() => writeStoredFile(join(folder, 'taken'), 'text')).toThrow()
  expect(fs.readdirSync(folder)).toEqual(['taken'])
})
