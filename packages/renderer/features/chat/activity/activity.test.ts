import type { ToolLogEntry } from '@larkspan/core/types/conversation.ts'
import { expect, test, vi } from 'vitest'
import { t } from '../../../base/i18n/text.ts'
import { preferences } from '../../../base/state/preferences.ts'
import { categorySummary } from './categorySummary.ts'
import { type ActivityItem, groupActivity } from './groupActivity.ts'
import { isFailedStep, resultLineOf } from './stepResult.ts'
import { toolEditPreviews } from './toolEditPreviews.ts'
import { toolTitle } from './toolNames.ts'

vi.mock('../../../base/bridge.ts', () => import('../../../base/testing/fakeBridge.ts'))
preferences.setState({ language: 'en' })

const step = (tool: string, more?: Partial<ToolLogEntry>): ToolLogEntry => ({
  type: 'tool',
  id: tool,
  tool,
  status: 'done',
  ...more,
})

function sketch(item: ActivityItem): string {
  if (item.kind === 'single') return [item.step, ...item.subSteps].map(({ id }) => id).join('>')
  if (item.kind !== 'group') return item.text
  return `(${item.members.map((member) => (member.kind === 'tool' ? member.step.id : member.text)).join(' ')})`
}

test.each<[string, ToolLogEntry[], string, string]>([
  [
    'a build parts two groups',
    [step('a'), step('b'), step('plugin_x_compile'), step('c')],
    '',
    '(a b) plugin_x_compile (c)',
  ],
  [
    'reasoning lies between the steps',
    [step('a', { thinkingAt: 1 }), step('upload', { thinkingAt: 2 })],
    '123',
    '(1 a 2) upload (3)',
  ],
  ['reasoning without places comes first', [step('a')], '123', '123 (a)'],
  [
    'a nested run stands under its step',
    [step('task'), step('a', { groupId: 'task', thinkingAt: 1 })],
    '1',
    'task>a (1)',
  ],
  [
    'unless another step came between',
    [step('task'), step('a'), step('b', { groupId: 'task' })],
    '',
    'task (a) b',
  ],
])('%s', (_what, steps, thinking, shown) =>
  expect(groupActivity(steps, thinking).map(sketch).join(' ')).toBe(shown),
)

test.each<[string, boolean, string, string]>([
  ['', false, 'Finished analyzing', '已完成分析'],
  ['lsp_hover read_file read_file', true, 'Reading files and searching code', '正在读取文件并搜索代码'],
  ['read_file terminal', false, 'Read files and ran commands', '已读取文件，执行了命令'],
  [
    'read_file find_files add_file other',
    false,
    'Read files, searched code, wrote files, etc.',
    '已读取文件，已搜索代码，已写入文件等',
  ],
])('the heading of [%s]', (names, isRunning, english, chinese) => {
  const tools = names.split(' ').filter(Boolean)
  expect([categorySummary(tools, isRunning, 'en'), categorySummary(tools, isRunning, 'zh-CN')]).toEqual([
    english,
    chinese,
  ])
})

test.each<[string, Record<string, unknown>, string]>([
  ['plugin_board-kit_compile', { sketch_name: 'Blink' }, 'Compile Blink'],
  ['lsp_hover', { file_path: 'src\\a.cpp', line: 7 }, 'Hover a.cpp:7'],
  ['upload', { sketch_path: '/p/Blink' }, 'Upload Blink'],
  ['select_board', { query: 'Uno' }, 'Select board Uno'],
  ['select_port', { query: 'COM3' }, 'Select port COM3'],
  ['create_project', { name: 'Blink' }, 'Create project Blink'],
  ['add_file', { sketch_name: 'Blink', file_path: 'pins.h' }, 'Add file pins.h'],
  ['lsp_hover', { line: 7 }, 'Hover info'],
  ['lsp_hover', { file_path: 'a.cpp', line: { toString: '' } }, 'Hover a.cpp'],
  ['read_file', { file_path: { not: 'a text' } }, 'Read file'],
  ['terminal', { command: 'echo \u202ehcuot' }, 'Run echo \\u202ehcuot'],
  ['plugin_market_search', { query: 'uno' }, 'Search plugin market'],
  ['constructor', {}, 'constructor'],
])('the title of %s %j', (tool, args, title) => expect(toolTitle(tool, args, t)).toBe(title))

test.each<[string, Record<string, unknown>, string]>([
  ['write_file', { content: { pin: 13 } }, '{\n  "pin": 13\n}'],
  ['edit_file', { edits: [{ oldText: '12', newText: 13 }] }, '13'],
])('the preview of %s shows what is written for a content that is no text', (tool, args, after) =>
  expect(toolEditPreviews(tool, args, t)).toMatchObject([{ after }]),
)

test('a command’s verdict is read from its text, unless the engine gave one', () => {
  const failed = step('terminal', { summary: 'CMD FAILED (exit 2):\nboom' })
  expect(resultLineOf(failed, t)).toBe(t('ai.step.exitFailed', { code: 2 }))
  expect(isFailedStep({ ...failed, failed: false })).toBe(false)
  const reread = step('read_file', { render: { kind: 'file', path: 'a.ino', lineCount: -1 } })
  expect(resultLineOf(reread, t)).toBe('The file is unchanged')
})
