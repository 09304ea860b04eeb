import { join } from 'node:path'
import { expect, test } from 'vitest'
import { setWorkspacePath } from '../../../base/settings/store.ts'
import { freshProfile } from '../../plugins/testing/freshProfile.ts'
import { filterByInstalledPlatforms, isCoreInstalled } from './installedPlatforms.ts'

const BOARDS = ['arduino:avr:uno', 'arduino:sam:due', 'mine:avr:one', '']

test.each<[what: string, files: Record<string, string>, offered: string[]]>([
  ['with no platform, all boards', { 'arduino-stand-in/packages/builtin/hardware/x/1/': '' }, BOARDS],
  [
    'not those of a platform that has left its empty folder',
    {
      'arduino-stand-in/packages/arduino/hardware/avr/1.8.7/': '',
      'arduino-stand-in/packages/arduino/hardware/sam/': '',
    },
    ['arduino:avr:uno'],
  ],
  ['those of a platform put there by hand', { 'work/hardware/mine/avr/boards.txt': '' }, ['mine:avr:one']],
])('the boards offered: %s', (_what, files, offered) => {
  setWorkspacePath(join(freshProfile(files).home, 'work'))
  const boards = filterByInstalledPlatforms(BOARDS.map((fqbn) => ({ fqbn })))
  expect(boards.map(({ fqbn }) => fqbn)).toEqual(offered)
  expect(isCoreInstalled('arduino', 'sam')).toBe(false)
})
