/** What the agent remembers from chat to chat. A deletion happens at once; the dialog's Cancel does not undo it. */
import './memory.css'
import { asFailure } from '@larkspan/core/result.ts'
import type { MemoryEntry } from '@larkspan/core/types/memory.ts'
import { FolderOpen, RefreshCw } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { Badge } from '../../base/kit/Badge.tsx'
import { Button } from '../../base/kit/Button.tsx'
import { Note } from '../../base/kit/Note.tsx'
import { showToast } from '../../base/kit/showToast.ts'
import { MemoryCard } from './MemoryCard.tsx'

const { ai } = bridge

export function MemoryPage() {
  const t = useText()
  const [{ items, dir, error }, setListing] = useState<{
    items: MemoryEntry[]
    dir?: string
    error?: string
  }>({ items: [] })
  const [isLoading, setLoading] = useState(true)
  const [askedSlug, setAskedSlug] = useState<string>()

  const load = useCallback(async () => {
    setLoading(true)
    const answer = await ai.listMemories().catch(asFailure)
    setListing((before) => (answer.ok ? answer : { dir: before.dir, items: [], error: answer.error }))
    setLoading(false)
  }, [])
  useEffect(() => void load(), [load])

  async function openFolder() {
    const answer = await ai.openMemoryDir().catch(asFailure)
    if (!answer.ok) showToast(t('memories.openFailed', { error: answer.error }))
  }

  async function forget(slug: string) {
    const answer = await ai.forgetMemory(slug).catch(asFailure)
    showToast(answer.ok ? t('memories.deleted') : t('memories.deleteFailed', { error: answer.error }))
    setAskedSlug(undefined)
    await load()
  }

  const chars = items.reduce((sum, { content }) => sum + content.length, 0)
  return (
    <div className="settings__form">
      <Note>{t('memories.intro')}</Note>
      <div className="ui-actions">
        <Badge>{t('memories.size', { count: items.length, chars })}</Badge>
        <Button size="sm" className="ui-end" icon={<FolderOpen />} onClick={openFolder}>
          {t('memories.openFolder')}
        </Button>
        <Button size="sm" icon={<RefreshCw />} loading={isLoading} onClick={load}>
          {t('memories.refresh')}
        </Button>
      </div>
      {error !== undefined && <Note tone="error">{t('memories.loadFailed', { error })}</Note>}
      {!isLoading && error === undefined && items.length === 0 && <Note>{t('memories.none')}</Note>}
      {items.map((entry) => (
        <MemoryCard
          key={entry.slug}
          entry={entry}
          isAsking={entry.slug === askedSlug}
          onAsk={(isAsking) => setAskedSlug(isAsking ? entry.slug : undefined)}
          onDelete={() => forget(entry.slug)}
        />
      ))}
      {dir && <Note>{t('memories.location', { dir })}</Note>}
    </div>
  )
}
