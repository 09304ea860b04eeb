import { readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { readBoardDefaults, writeBoardDefaults } from './boardDefaults.ts'

test('a choice changes its own lines, and the same choice again changes nothing', () => {
  const folder = tempFolder({ 'project.yaml': '# mine\r\ndefault_fqbn: a:b:old\r\ndefault_profile: x' })
  const file = join(folder, 'project.yaml')
  writeBoardDefaults(folder, 'a:b:new', 'COM3\nevil: 1')
  expect(readFileSync(file, 'utf8')).toBe(
    '# mine\r\ndefault_fqbn: a:b:new\r\ndefault_profile: x\r\ndefault_port: COM3\r\n',
  )
  const { ino } = statSync(file)
  writeBoardDefaults(folder, 'a:b:new')
  expect(statSync(file).ino).toBe(ino)
})

test('lines in another encoding stay as they are', () => {
  const comment = Buffer.from('# \xb2\xe2\xca\xd4\n', 'latin1')
  const folder = tempFolder({ 'project.yaml': comment })
  writeBoardDefaults(folder, 'a:b:c')
  const written = readFileSync(join(folder, 'project.yaml'))
  expect(written).toEqual(Buffer.concat([comment, Buffer.from('default_fqbn: a:b:c\n')]))
})

test('a sketch opens with the board that the Arduino CLI has noted for it, until another is chosen here', () => {
  const settings = 'profiles:\n  old:\n    fqbn: a:b:old\ndefault_fqbn: "a:b:nano:cpu=old,speed=8"\n'
  const folder = tempFolder({ 'sketch.yaml': settings })
  expect(readBoardDefaults(folder).defaultFqbn).toBe('a:b:nano:cpu=old,speed=8')
  writeBoardDefaults(folder, 'a:b:uno')
  expect(readBoardDefaults(folder).defaultFqbn).toBe('a:b:uno')
  expect(readFileSync(join(folder, 'sketch.yaml'), 'utf8')).toBe(settings)
})
