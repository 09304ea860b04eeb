/*
 * Lists the reports of runs below a heading that folds and carries two counts, of unread reports
 * and of changes to review. Reports and counts come from the schedule store. While the list is
 * open, an effect sends a read mark for unread items, and the cards are drawn from a deferred copy
 * of the same items. Which card shows its changes is held here as one id, so opening one closes
 * another.
 */
import { useDeferredValue, useEffect, useRef, useState } from 'react'
import { bridge } from '../../../base/bridge.ts'
import { useText } from '../../../base/i18n/text.ts'
import { Badge } from '../../../base/kit/Badge.tsx'
import { ignoreFailure } from '../../../base/kit/ignoreFailure.ts'
import { Note } from '../../../base/kit/Note.tsx'
import { type Folding, FoldingHeading } from '../FoldingHeading.tsx'
import { scheduleStore } from '../scheduleStore.ts'
import { ScheduleInboxCard } from './ScheduleInboxCard.tsx'

/** What the runs have reported. While it is open, everything in it counts as read. */
export function RunInbox(folding: Folding) {
  const t = useText()
  const { isOpen } = folding
  const items = scheduleStore((state) => state.inbox)
  // They stand below the tasks, so the page need not wait for them.
  const drawnItems = useDeferredValue(items)
  const unread = scheduleStore((state) => state.status?.unreadInbox ?? 0)
  const pending = scheduleStore((state) => state.status?.pendingPatches ?? 0)
  const [reviewedId, setReviewedId] = useState<string>()
  // Ids whose mark has been sent. The effect runs again for a new list, in which readAtMs may
  // still be missing, and would otherwise send them twice.
  const marked = useRef(new Set<string>())

  useEffect(() => {
    // Goes through nothing while the section is folded, so reports that arrive then stay unread.
    for (const { id, readAtMs } of isOpen ? items : []) {
      if (readAtMs || marked.current.has(id)) continue
      marked.current.add(id)
      bridge.schedule.markInboxRead(id).catch(ignoreFailure)
    }
  }, [isOpen, items])

  return (
    <>
      <FoldingHeading title={t('schedules.inbox')} {...folding}>
        {unread > 0 && <Badge tone="accent">{unread}</Badge>}
        {pending > 0 && <Badge tone="warning">{t('schedules.inbox.toReview', { n: pending })}</Badge>}
      </FoldingHeading>
      {isOpen && items.length === 0 && <Note>{t('schedules.inbox.empty')}</Note>}
      {isOpen &&
        drawnItems.map((item) => (
          <ScheduleInboxCard
            key={item.id}
            item={item}
            isReviewed={item.id === reviewedId}
            onReview={setReviewedId}
          />
        ))}
    </>
  )
}
