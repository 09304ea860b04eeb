import { expect, test } from 'vitest'
import { isInside, isSameFile, parentDir } from './paths.ts'

test.each([
  ['C:\\proj', 'C:\\'],
  ['/home/u/proj/', '/home/u'],
  ['proj', 'proj'],
  ['/proj', '/proj'],
  ['/', ''],
])('the parent of %s is "%s"', (path, parent) => expect(parentDir(path)).toBe(parent))

test.each([
  ['C:\\P\\a.ino', 'c:/p/a.ino', true],
  ['\\\\nas\\P\\a.ino', '\\\\nas\\p/A.ino', true],
  ['/p/Foo.h', '/p/foo.h', false],
])('%s and %s are one file: %s', (a, b, expected) => expect(isSameFile(a, b)).toBe(expected))

test.each([
  ['/p/src', '/p/src', true],
  ['/p/src', '/p/src/a.h', true],
  ['/p/src', '/p/src2/a.h', false],
  ['/', '/p/src', true],
  ['', '/p/src', false],
])('the folder "%s" holds %s: %s', (folder, path, expected) => expect(isInside(folder, path)).toBe(expected))
