import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { readBoardDefaults } from '../../../workspace/project/boardDefaults.ts'
import { dropBoardOption, effectiveFQBN, noteDetailsLoaded, storeBoardOption } from './boardOptions.ts'

noteDetailsLoaded('/shown', 'arduino:avr:nano')
storeBoardOption('/shown', 'cpu', 'atmega168', 'arduino:avr:uno')
storeBoardOption('/shown', 'cpu', 'atmega328old', 'arduino:avr:uno')
noteDetailsLoaded('/shown', 'arduino:avr:mega')
storeBoardOption('/shown', 'cpu', 'atmega1280')
storeBoardOption('/current', 'cpu', 'atmega168', 'arduino:avr:nano:cpu=atmega328')
storeBoardOption('', 'speed', '80')

const cases: [what: string, project: string, board: string, full: string][] = [
  ['the last value set for the board', '/shown', 'arduino:avr:nano', 'arduino:avr:nano:cpu=atmega328old'],
  ['each board keeps its own value', '/shown', 'arduino:avr:mega', 'arduino:avr:mega:cpu=atmega1280'],
  ["another board's options stay away", '/shown', 'arduino:avr:uno', 'arduino:avr:uno'],
  ['options in the id win', '/shown', 'arduino:avr:nano:cpu=x,a=b', 'arduino:avr:nano:cpu=x,a=b'],
  ['set without details shown', '/current', 'arduino:avr:nano', 'arduino:avr:nano:cpu=atmega168'],
  ['set without a board or a project', '', 'a:b:c:d=e', 'a:b:c:speed=80,d=e'],
  ["another project's options stay away", '/other', 'arduino:avr:nano', 'arduino:avr:nano'],
]
for (const [what, project, board, full] of cases)
  test(what, () => expect(effectiveFQBN(board, project)).toBe(full))

test('a project keeps the options of its board', () => {
  const project = tempFolder({ 'project.yaml': 'default_fqbn: a:b:c:cpu=old,speed=80' })
  storeBoardOption(project, 'speed', '40', 'a:b:c')
  expect(effectiveFQBN('a:b:c', project)).toBe('a:b:c:cpu=old,speed=40')
  expect(effectiveFQBN('a:b:d', project)).toBe('a:b:d')
})

test('only a value that is stored is dropped, and the project forgets it', () => {
  const project = tempFolder({ 'project.yaml': 'default_fqbn: a:b:c:cpu=old,speed=80' })
  storeBoardOption(project, 'cpu', 'new', 'a:b:c')
  expect(dropBoardOption(project, 'a:b:c:cpu=other', 'cpu')).toBe(false)
  expect(dropBoardOption(project, 'a:b:c:cpu=new,speed=80', 'cpu')).toBe(true)
  expect(effectiveFQBN('a:b:c', project)).toBe('a:b:c:speed=80')
  expect(readBoardDefaults(project).defaultFqbn).toBe('a:b:c:speed=80')
})
