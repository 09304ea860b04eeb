import type { MemoryEntry } from '@larkspan/core/types/memory.ts'
import { Brain, Trash2 } from 'lucide-react'
import { useTransition } from 'react'
import { dateLocale, useText } from '../../base/i18n/text.ts'
import { timeAgo } from '../../base/i18n/timeAgo.ts'
import { Badge } from '../../base/kit/Badge.tsx'
import { Button } from '../../base/kit/Button.tsx'
import { Card } from '../../base/kit/Card.tsx'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { takeKey, useModalLayer } from '../../base/kit/modalStack.ts'
import { Note } from '../../base/kit/Note.tsx'

interface MemoryCardProps {
  entry: MemoryEntry
  /** Whether it is to be deleted. */
  isAsking: boolean
  onAsk(isAsking: boolean): void
  onDelete(): Promise<void>
}

export function MemoryCard({ entry, isAsking, onAsk, onDelete }: MemoryCardProps) {
  const t = useText()
  const [isDeleting, whileDeleting] = useTransition()
  const { slug, description, content, type, mtimeMs } = entry
  const title = entry.title || slug
  useModalLayer(isAsking, (event, passDown) => {
    if (event.key !== 'Escape') return passDown()
    takeKey(event)
    onAsk(false)
  })
  return (
    <Card className="memory ui-stack">
      <header>
        <Brain />
        <b className="ui-cut" title={title}>
          {title}
        </b>
        <Badge>{t(`memories.type.${type}`)}</Badge>
        <time
          className="ui-note"
          title={mtimeMs ? new Date(mtimeMs).toLocaleString(dateLocale()) : undefined}
        >
          {timeAgo(mtimeMs, Date.now(), t) || '—'}
        </time>
        {isAsking ? (
          <>
            <span className="ui-end">{t('memories.deleteQuestion')}</span>
            <Button size="sm" variant="danger" loading={isDeleting} onClick={() => whileDeleting(onDelete)}>
              {t('memories.delete')}
            </Button>
            <Button autoFocus size="sm" variant="ghost" onClick={() => onAsk(false)}>
              {t('dialog.cancel')}
            </Button>
          </>
        ) : (
          <IconButton
            size="sm"
            className="ui-end"
            label={t('memories.deleteThis')}
            icon={<Trash2 />}
            onClick={() => onAsk(true)}
          />
        )}
      </header>
      <Note>{description}</Note>
      <div className="memory__body">{content || t('memories.emptyBody')}</div>
      <code className="ui-note">{slug}.md</code>
    </Card>
  )
}
