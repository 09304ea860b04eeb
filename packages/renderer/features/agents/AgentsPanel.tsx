/** The left panel's tab of the agents: the inbox, or one background run in its place. */
import './agents.css'
import { Plus, RefreshCw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { lazyView } from '../../base/kit/lazyView.ts'
import { PanelHeader } from '../../base/kit/PanelHeader.tsx'
import { Spinner } from '../../base/kit/Spinner.tsx'
import { loadSessions } from '../chat/sessions.ts'
import {
  agentsStore,
  closePeek,
  openPeek,
  refreshBackgroundRuns,
  refreshScheduleSummary,
} from './agentsStore.ts'
import { AgentList } from './inbox/AgentList.tsx'
import { StartBackgroundAgentDialog } from './StartBackgroundAgentDialog.tsx'

const AgentPeek = lazyView(() => import('./peek/AgentPeek.tsx'), 'AgentPeek')

/**
 * Settles only once all three reads have answered, which is the moment the refresh button waits
 * for.
 */
const refreshAll = () => Promise.all([refreshScheduleSummary(), refreshBackgroundRuns(), loadSessions()])

export function AgentsPanel() {
  const t = useText()
  const peeked = agentsStore((state) => state.peeked)
  const [isStarting, setStarting] = useState(false)
  const [isRefreshing, setRefreshing] = useState(false)
  // Reads everything once on mount. closePeek is handed back as the cleanup, so leaving the tab
  // forgets the peeked run and the next visit starts at the list.
  useEffect(() => {
    void refreshAll()
    return closePeek
  }, [])

  // The button is disabled while isRefreshing holds, so a click cannot start a second round over a
  // running one.
  function refresh() {
    setRefreshing(true)
    void refreshAll().then(() => setRefreshing(false))
  }

  // The key on AgentPeek mounts it anew for another run, so no state of the former one carries
  // over. The dialog stays mounted while closed, which is how its fields outlive a closing; a
  // successful start hands the new session id to openPeek.
  return (
    <>
      <PanelHeader
        title={t('agents.panel.title')}
        actions={[
          { icon: <Plus />, tooltip: t('agents.background.new'), onClick: () => setStarting(true) },
          {
            icon: isRefreshing ? <Spinner size="sm" /> : <RefreshCw />,
            tooltip: t('agents.action.refresh'),
            disabled: isRefreshing,
            onClick: refresh,
          },
        ]}
      />
      {peeked ? (
        <AgentPeek key={peeked} sessionId={peeked} onBack={closePeek} />
      ) : (
        <AgentList onNewTask={() => setStarting(true)} />
      )}
      <StartBackgroundAgentDialog open={isStarting} onClose={() => setStarting(false)} onStarted={openPeek} />
    </>
  )
}
