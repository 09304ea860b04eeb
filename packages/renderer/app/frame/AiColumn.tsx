/** The workbench's right-hand column. */
import { columnStore } from '../../features/chat/columnStore.ts'
import './AiColumn.css'
import { useEffect, useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { lazyView } from '../../base/kit/lazyView.ts'
import { AiChatPanel } from '../../features/chat/AiChatPanel.tsx'
import { ChatChrome } from '../../features/chat/ChatChrome.tsx'
import { answerColumnKey, keepKeyboard, stopTurnOnEscape } from '../../features/chat/chatKeys.ts'
import { compactionStore } from '../../features/chat/turn/compaction.ts'
import { accessStore } from '../../features/modelAccess/accessStore.ts'
import { LazyStageBar } from '../../features/product/lazyProductViews.tsx'

const HistoryDrawer = lazyView(() => import('../../features/chat/history/HistoryDrawer.tsx'), 'HistoryDrawer')
const AgentSessionPanel = lazyView(
  () => import('../../features/agents/AgentSessionPanel.tsx'),
  'AgentSessionPanel',
)
const LoginScreen = lazyView(() => import('../../features/account/LoginScreen.tsx'), 'LoginScreen')
const CompactCard = lazyView(() => import('../../features/chat/cards/CompactCard.tsx'), 'CompactCard')

export function AiColumn() {
  const t = useText()
  const [isHistoryOpen, setHistoryOpen] = useState(false)
  const compaction = compactionStore((state) => state.compaction)
  const isSigningIn = accessStore((state) => state.signInOpen)
  const attached = columnStore((state) => state.attached)
  // The keys belong to the chat, which is out of sight while something else stands in its place.
  const isChatShown = !attached && !isSigningIn
  useEffect(() => (isChatShown ? stopTurnOnEscape() : undefined), [isChatShown])
  if (isSigningIn) return <LoginScreen />
  return (
    // A click on a message leaves the keyboard in the column.
    <section
      ref={keepKeyboard}
      className="ai-column"
      aria-label={t('ai.column.label')}
      tabIndex={-1}
      onKeyDown={attached ? undefined : answerColumnKey}
    >
      {attached ? (
        <AgentSessionPanel key={attached} sessionId={attached} />
      ) : (
        <>
          <ChatChrome isHistoryOpen={isHistoryOpen} onToggleHistory={() => setHistoryOpen(!isHistoryOpen)} />
          <LazyStageBar />
          {isHistoryOpen && <HistoryDrawer onClose={() => setHistoryOpen(false)} />}
          {compaction && (
            <div className="chat__column">
              <CompactCard compaction={compaction} />
            </div>
          )}
          <AiChatPanel />
        </>
      )}
      <div className="ai-column__disclaimer">{t('ai.disclaimer')}</div>
    </section>
  )
}
