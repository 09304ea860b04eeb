/** A conversation as a Markdown document. */

import { approvedPlansOf } from '@larkspan/core/agent/approvedPlans.ts'
import { wordsOnCards } from '@larkspan/core/agent/wordsOnCards.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { DisplayMessage } from '@larkspan/core/types/conversation.ts'
import { t } from '../../../base/i18n/text.ts'
import { summaryTextOf } from '../summaryTextOf.ts'

const MAX_NAME_CHARS = 60

export function exportConversationMarkdown(
  title: string,
  messages: DisplayMessage[],
  now = new Date(),
): string {
  const time = `${dateParts(now).join('-')} ${twoDigits(now.getHours())}:${twoDigits(now.getMinutes())}`
  const plans = approvedPlansOf(messages)
  const blocks = [
    `# ${title.trim() || t('ai.history.ai')}`,
    `> ${t('app.title')} · ${time}`,
    ...messages.flatMap((message, index) => blocksOf(message, plans[index]!)),
  ]
  return `${blocks
    .join('\n\n')
    .replace(/\n{3,}/g, '\n\n')
    .trimEnd()}\n`
}

export function conversationExportFileName(title: string, now = new Date()): string {
  const name = title
    .replace(/[\\/:*?"<>|]+/g, '_')
    .replace(/\s+/g, ' ')
    .trim()
  return `${cutText(name, MAX_NAME_CHARS) || 'chat'}-${dateParts(now).join('')}.md`
}

function blocksOf(message: DisplayMessage, plan: string): string[] {
  const { role, content, _isSummary, skillNames = [], attachments = [], workLog, failure } = message
  if (_isSummary) return [`> ${t('ai.export.summary')}`, summaryTextOf(content)]
  return [
    `## ${t(role === 'user' ? 'ai.history.user' : 'ai.history.ai')}`,
    listOf(t('ai.export.skills'), skillNames),
    listOf(
      t('ai.export.attachments'),
      attachments.map(({ name }) => name || '—'),
    ),
    ...wordsOnCards(workLog),
    plan,
    content.trim(),
    failure ? t('ai.model.errorPrefix') + failure : '',
  ]
}

const listOf = (label: string, names: string[]) =>
  names.length > 0 ? `> ${t('common.labelled', { label, text: names.join(t('common.listSeparator')) })}` : ''

const dateParts = (date: Date) => [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(twoDigits)

const twoDigits = (value: number) => String(value).padStart(2, '0')
