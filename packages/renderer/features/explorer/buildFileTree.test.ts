import { expect, test } from 'vitest'
import { buildFileTree, visibleRows } from './buildFileTree.ts'

const paths = ['part10.cpp', 'config.h', 'part2.cpp', 'main.ino', 'src\\x.cpp', 'lib\\util\\y.h', 'docs']
const tree = buildFileTree(
  'C:\\p',
  paths.map((relativePath) => ({
    name: relativePath.split('\\').at(-1)!,
    path: `C:\\p\\${relativePath}`,
    relativePath,
    size: 0,
    isDir: relativePath === 'docs',
  })),
)
const rows = (...collapsed: string[]) =>
  visibleRows(tree.roots, new Set(collapsed))
    .map(({ node, depth }) => '>'.repeat(depth) + node.name)
    .join(' ')

test('folders come first, then sketches, headers and the rest, numbers by their value', () => {
  expect(rows()).toBe('docs lib >util >>y.h src >x.cpp main.ino config.h part2.cpp part10.cpp')
  expect(tree).toMatchObject({ fileCount: 6, folderCount: 4 })
})

test('a collapsed folder hides all that lies in it', () => {
  expect(rows('lib/util', 'src')).toBe('docs lib >util src main.ino config.h part2.cpp part10.cpp')
})
