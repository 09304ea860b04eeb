/** The strip of tabs at the left edge, which chooses what the left panel shows. */
import './ActivityBar.css'
import { Blocks, Bot, Files, GitBranch, Package } from 'lucide-react'
import type { ReactNode } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { moveFocus } from '../../base/kit/moveFocus.ts'
import { PluginIcon } from '../../base/kit/PluginIcon.tsx'
import { type LeftTab, uiStore } from '../../base/state/uiStore.ts'
import { useAgentCounters } from '../../features/agents/agentsStore.ts'
import { useOfferedReview } from '../../features/git/review/offeredReview.ts'
import { pluginContributionStore } from '../../features/plugins/pluginContributionStore.ts'
import { closeBoard, showFiles, showProductFactory } from '../../features/product/showBoard.ts'

export function ActivityBar() {
  const t = useText()
  const pluginItems = pluginContributionStore((state) => state.pluginItems)
  return (
    <div
      className="activity-bar"
      role="tablist"
      aria-orientation="vertical"
      onKeyDown={(event) => moveFocus(event, 'y')}
    >
      <ActivityItem
        id="files"
        label={t('sidebar.files')}
        icon={<Files />}
        show={showFiles}
        hide={() => closeBoard() || hidePanel()}
      />
      <ActivityItem id="product" label={t('sidebar.product')} icon={<Package />} show={showProductFactory} />
      <AgentsItem />
      <GitItem />
      <ActivityItem id="plugins" label={t('sidebar.plugins')} icon={<Blocks />} />
      {pluginItems.map(({ pluginId, pluginName, icon }) => (
        <ActivityItem
          key={pluginId}
          id={`plugin:${pluginId}`}
          label={pluginName}
          icon={<PluginIcon icon={icon} size={17} />}
        />
      ))}
    </div>
  )
}

function AgentsItem() {
  const t = useText()
  const { needsInput, working } = useAgentCounters()
  return <ActivityItem id="agents" label={t('sidebar.agents')} icon={<Bot />} badge={needsInput + working} />
}

function GitItem() {
  const t = useText()
  const n = useOfferedReview()?.files.length ?? 0
  return (
    <ActivityItem
      id="git"
      label={t(n ? 'sidebar.gitReview' : 'sidebar.git', { n })}
      icon={<GitBranch />}
      badge={n}
    />
  )
}

interface ActivityItemProps {
  id: LeftTab
  label: string
  icon: ReactNode
  /** A count for the icon's corner; 0 shows nothing. */
  badge?: number
  /** Where more than the panel comes or goes with the tab. */
  show?(): void
  hide?(): void
}

const hidePanel = () => uiStore.getState().setLeftPanelVisible(false)

/** A click on the tab that is showing hides the panel. */
function ActivityItem({
  id,
  label,
  icon,
  badge = 0,
  show = () => uiStore.getState().setLeftPanelTab(id),
  hide = hidePanel,
}: ActivityItemProps) {
  const isShowing = uiStore((state) => state.leftPanelVisible && state.leftPanelTab === id)
  return (
    <button
      type="button"
      role="tab"
      className="activity-bar__item"
      title={label}
      aria-label={label}
      aria-selected={isShowing}
      onClick={isShowing ? hide : show}
    >
      {icon}
      {badge > 0 && <span className="activity-bar__badge">{badge > 99 ? '99+' : badge}</span>}
    </button>
  )
}
