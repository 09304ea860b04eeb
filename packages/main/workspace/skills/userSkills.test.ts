import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Shell } from '@larkspan/shell/types.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { setDesktop } from '../../base/desktop.ts'
import { getExtra, setExtra } from '../../base/settings/store.ts'
import { listBrokenSkillFiles, skillsRoot } from './skillFiles.ts'
import {
  addUserSkill,
  listUserSkills,
  migrateConfigSkills,
  removeUserSkill,
  toggleUserSkill,
} from './userSkills.ts'
import { stopWatchingSkills, watchUserSkills } from './watchUserSkills.ts'

const skill = (name: string, description = 'd') => ({ name, description, prompt: 'p' })
const file = (description: string, more = '') => `---\ndescription: ${description}\n${more}---\nbody\n`

function homeWith(files: Record<string, string> = {}): string {
  const home = tempFolder(files)
  vi.stubEnv('APPDATA', home)
  vi.stubEnv('PELORAND_SHARED_SKILL_HOME', home)
  onTestFinished(() => void vi.unstubAllEnvs())
  return home
}

test('own skills come first, the first shared folder wins, and a broken file is named', () => {
  const home = homeWith({
    'Pelorand/skills/mine/SKILL.md': '\uFEFF---\r\nname: Mine\r\ndescription: own\r\n---  \r\n\r\nbody\r\n',
    'Pelorand/skills/broken/SKILL.md': '---\nname: Broken\n---\nbody',
    '.claude/skills/both/SKILL.md': file('first'),
    '.agents/skills/both/SKILL.md': file('second'),
  })
  expect(toggleUserSkill('shared:both', false).ok).toBe(true)
  expect(listUserSkills()).toEqual([
    { id: 'mine', name: 'Mine', description: 'own', prompt: 'body', enabled: true, source: 'user' },
    {
      id: 'shared:both',
      name: 'both',
      description: 'first',
      prompt: 'body',
      enabled: false,
      source: 'user',
      readOnly: true,
    },
  ])
  expect(listBrokenSkillFiles()).toEqual([join(home, 'Pelorand/skills/broken/SKILL.md')])
  expect(addUserSkill(skill('Broken')).ok).toBe(false)
})

test('a renamed skill takes its files along, and an unchanged name keeps its folder', () => {
  homeWith({ 'Pelorand/skills/old/SKILL.md': file('d', 'license: MIT\n'), 'Pelorand/skills/old/run.sh': '' })
  addUserSkill(skill('调试'), 'old')
  const [id = ''] = readdirSync(skillsRoot())
  addUserSkill(skill('调试', 'two\n---\nlines'), id)
  expect(readdirSync(skillsRoot(), { recursive: true }).sort()).toEqual([
    id,
    join(id, 'SKILL.md'),
    join(id, 'run.sh'),
  ])
  expect(readFileSync(join(skillsRoot(), id, 'SKILL.md'), 'utf8')).toBe(
    '---\nname: 调试\ndescription: two --- lines\nlicense: MIT\n---\n\np\n',
  )
})

test('a name that leads to another skill’s folder is refused, and its old entry stays in the settings', () => {
  homeWith()
  const second = { id: 'skill_2', ...skill('ESP32 烧录') }
  setExtra('skills', [{ id: 'skill_1', ...skill('ESP32 调试') }, second, { id: 'other', ...skill('x') }])
  migrateConfigSkills()
  expect(listUserSkills()).toMatchObject([{ id: 'esp32', name: 'ESP32 调试' }])
  expect(getExtra('skills')).toEqual([second])
})

test.each(['', '.', '..', '../skills', '/etc', 'shared:x', 'shared:../..'])(
  '%j is neither removed nor switched',
  (id) => {
    homeWith({ 'Pelorand/skills/kept/SKILL.md': file('d') })
    expect([removeUserSkill(id).ok, toggleUserSkill(id, false).ok]).toEqual([false, false])
    expect(listUserSkills()).toHaveLength(1)
  },
)

test('the page hears of a new skill, and of a later change to it', async () => {
  homeWith({ 'Pelorand/config.json': '{}' })
  const send = vi.fn()
  setDesktop({ page: { send } } as unknown as Shell)
  watchUserSkills()
  onTestFinished(stopWatchingSkills)
  addUserSkill(skill('new'))
  await expect.poll(() => send.mock.calls).toEqual([['skills:changed']])
  writeFileSync(join(skillsRoot(), 'new', 'SKILL.md'), file('changed'))
  await expect.poll(() => send.mock.calls).toHaveLength(2)
})
