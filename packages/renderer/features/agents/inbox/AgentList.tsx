/** The inbox: what needs the user, what works, what waits for review, and what is done. */
import type { ListedInboxItem, ListedTask } from '@larkspan/core/schedule/records.ts'
import { Bot, CalendarClock, ChevronRight, MessageSquare } from 'lucide-react'
import { useEffect, useState } from 'react'
import { bridge } from '../../../base/bridge.ts'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { FirstStep } from '../../../base/kit/FirstStep.tsx'
import { ignoreFailure } from '../../../base/kit/ignoreFailure.ts'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { ListSection } from '../../../base/kit/ListSection.tsx'
import { PanelNote } from '../../../base/kit/PanelNote.tsx'
import { Row } from '../../../base/kit/Row.tsx'
import { RowsOnApproach } from '../../../base/kit/RowsOnApproach.tsx'
import { useNow } from '../../../base/kit/useNow.ts'
import { uiStore } from '../../../base/state/uiStore.ts'
import { aiStore } from '../../chat/aiStore.ts'
import { agentsStore } from '../agentsStore.ts'
import { AGENT_GROUPS } from '../looks.ts'
import { showChat } from '../openConversation.ts'
import { AgentRow } from './AgentRow.tsx'
import { buildAgentItems } from './buildAgentItems.ts'

/** Of most rows. */
const ROW_HEIGHT = 76

/**
 * Builds the rows afresh at each render and spreads them over the sections. With no rows it tells
 * loading from empty by the notices: undefined means that the scheduler has not answered yet,
 * while an array, which the store sets even after a failed request, brings up the invitation to a
 * first task. The warning needs ready to be exactly false, so an unknown status shows none.
 */
export function AgentList({ onNewTask }: { onNewTask(): void }) {
  const t = useText()
  const now = useNow()
  // Takes the whole state without a selector, so any change of the agents' store renders the list
  // again.
  const agents = agentsStore()
  const { scheduleStatus, notices } = agents
  const sessions = aiStore((state) => state.sessions)
  // Names of tasks may arrive later than the notices; until then buildAgentItems falls back to ids
  // and general texts.
  const items = buildAgentItems(agents, useTasks(notices), sessions)
  return (
    <div className="side-view">
      <div className="side-view__scroll agent-list">
        {scheduleStatus?.ready === false && (
          <p className="ui-notice ui-tone--warning">
            {t('agents.schedule.unavailable', {
              reason: scheduleStatus.notReadyReason || t('agents.schedule.unavailableNoReason'),
            })}
          </p>
        )}
        {items.length === 0 && !notices && <PanelNote>{t('agents.loading')}</PanelNote>}
        {items.length === 0 && notices && (
          <FirstStep icon={<Bot />} title={t('agents.empty.title')} tip={t('agents.empty.desc')}>
            <Button variant="primary" size="lg" onClick={onNewTask}>
              {t('agents.background.new')}
            </Button>
            <Row icon={<MessageSquare />} trailing={<ChevronRight />} onClick={showChat}>
              {t('agents.empty.openChat')}
            </Row>
          </FirstStep>
        )}
        {AGENT_GROUPS.map(([group, heading]) => {
          // The filter keeps the order of the items, so each section is newest first without
          // sorting again. AGENT_GROUPS sets the order of the sections.
          const rows = items.filter((item) => item.group === group)
          return (
            <ListSection key={group} title={t(heading)} count={rows.length}>
              <ul>
                <RowsOnApproach items={rows} rowHeight={ROW_HEIGHT} scroller=".side-view__scroll">
                  {(item) => <AgentRow key={item.id} item={item} now={now} />}
                </RowsOnApproach>
              </ul>
            </ListSection>
          )
        })}
      </div>
      <footer className="agents-footer">
        <LinkButton onClick={() => uiStore.getState().openSettings('schedule')}>
          <CalendarClock />
          {t('agents.action.openScheduleSettings')}
        </LinkButton>
      </footer>
    </div>
  )
}

/** Read again with every answer of the scheduler, each of which brings a new list. */
function useTasks(notices: ListedInboxItem[] | undefined): ListedTask[] {
  // Keeps the former tasks while a new read is under way or when it fails, so names already shown
  // do not vanish.
  const [tasks, setTasks] = useState<ListedTask[]>([])
  useEffect(() => {
    // The scheduler has not been asked yet, and its first answer will run this effect again.
    if (!notices) return
    // Each effect has its own flag, cleared when newer notices arrive or the list unmounts. A slow
    // answer to an older request then cannot overwrite the tasks of a later one.
    let isWanted = true
    bridge.schedule.listTasks().then((all) => isWanted && setTasks(all), ignoreFailure)
    return () => {
      isWanted = false
    }
  }, [notices])
  return tasks
}
