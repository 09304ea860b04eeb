import { expect, test, vi } from 'vitest'
import { preferences } from '../../../base/state/preferences.ts'
import { conversationExportFileName, exportConversationMarkdown } from './exportConversation.ts'

vi.mock('../../../base/bridge.ts', () => import('../../../base/testing/fakeBridge.ts'))
preferences.setState({ language: 'en' })

const COMMENT = { type: 'tool', id: 'p', tool: 'submit_plan', status: 'interrupted' } as const
const NOW = new Date(2031, 0, 2, 3, 4)

test('a conversation as a document', () => {
  const attachments = [{ kind: 'pdf', name: 'uno.pdf', path: '/uno.pdf', content: '' } as const]
  const document = exportConversationMarkdown(
    ' Blink ',
    [
      {
        id: '1',
        role: 'user',
        content: '<history-summary>\nBefore.\n</history-summary>\n\nNo orders.',
        _isSummary: true,
      },
      { id: '2', role: 'user', content: '', skillNames: ['a', 'b'], attachments },
      {
        id: '3',
        role: 'assistant',
        content: 'Yes.\n',
        workLog: [
          { ...COMMENT, tool: 'ask_user', status: 'done', summary: 'Q1. Which pin? → 5' },
          { ...COMMENT, summary: 'The user says: not pin 9' },
        ],
        plan: { planText: '1. Dim pin 5', status: 'completed' },
      },
      { id: '4', role: 'assistant', content: '', failure: 'Bad gateway' },
    ],
    NOW,
  )
  expect(document.split('\n\n')).toEqual([
    '# Blink',
    '> Larkspan · 2031-01-02 03:04',
    '> Context compaction summary',
    'Before.',
    '## User',
    '> Skills: a, b',
    '> Attachments: uno.pdf',
    '## AI',
    'Q1. Which pin? → 5',
    'The user says: not pin 9',
    '1. Dim pin 5',
    'Yes.',
    '## AI',
    'Error: Bad gateway\n',
  ])
})

test.each([
  ['a/b:c', 'a_b_c'],
  [' ', 'chat'],
  ['x'.repeat(100), 'x'.repeat(60)],
])('the file of %j', (title, name) =>
  expect(conversationExportFileName(title, NOW)).toBe(`${name}-20310102.md`),
)
