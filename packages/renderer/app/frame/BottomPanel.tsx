/** The panel under the editor: a strip of tabs, and the view of the chosen one. */

import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { ofCategory } from '@larkspan/core/sketch/errorParser.ts'
import { X } from 'lucide-react'
import { type ComponentType, useRef } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { clamp } from '../../base/kit/clamp.ts'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { Splitter } from '../../base/kit/Splitter.tsx'
import { Tabs } from '../../base/kit/Tabs.tsx'
import { BOTTOM_PANEL_MAX_HEIGHT, BOTTOM_PANEL_MIN_HEIGHT } from '../../base/state/persistedLayout.ts'
import { type BottomTab, uiStore } from '../../base/state/uiStore.ts'
import { CompileOutput } from '../../features/compile/CompileOutput.tsx'
import { compileStore } from '../../features/compile/compileStore.ts'
import { ProblemsList } from '../../features/compile/ProblemsList.tsx'
import { SerialMonitor } from '../../features/serial/SerialMonitor.tsx'
import { SerialPlotter } from '../../features/serial/SerialPlotter.tsx'
import { showTerminal } from '../../features/terminal/shellSession.ts'
import { TerminalPanel } from '../../features/terminal/TerminalPanel.tsx'
import './bottomPanel.css'

interface BottomPanelTab {
  id: BottomTab
  label: AppTextKey
  View: ComponentType
  /** For a view that holds a connection or a shell: it is only hidden while another tab shows. */
  staysMounted?: boolean
}

const BOTTOM_PANEL_TABS: BottomPanelTab[] = [
  { id: 'output', label: 'panel.output', View: CompileOutput },
  { id: 'problems', label: 'panel.problems', View: ProblemsList },
  { id: 'monitor', label: 'panel.monitor', View: SerialMonitor, staysMounted: true },
  { id: 'plotter', label: 'panel.plotter', View: SerialPlotter },
  { id: 'terminal', label: 'panel.terminal', View: TerminalPanel, staysMounted: true },
]

/** Stays mounted while it is closed, so that what its views hold lives on. */
export function BottomPanel() {
  const t = useText()
  const panel = useRef<HTMLElement>(null)
  const isVisible = uiStore((state) => state.bottomPanelVisible)
  const height = uiStore((state) => state.bottomPanelHeight)
  const activeTab = uiStore((state) => state.bottomPanelTab)
  const errorCount = compileStore(({ result }) => ofCategory(result?.errors ?? [], 'error').length)
  const { setBottomPanelTab, setBottomPanelHeight, setBottomPanelVisible } = uiStore.getState()

  const items = BOTTOM_PANEL_TABS.map(({ id, label }) => ({
    key: id,
    label: t(label),
    badge: id === 'problems' && errorCount > 0 ? errorCount : undefined,
  }))
  return (
    <section ref={panel} className="panel bottom-panel" style={{ height }} hidden={!isVisible}>
      <Splitter
        axis="y"
        className="bottom-panel__grip"
        ariaLabel={t('panel.resize')}
        // In a low window the panel is lower than its stored height.
        getStart={() => panel.current?.offsetHeight ?? height}
        commit={(delta, start) =>
          setBottomPanelHeight(clamp(start - delta, BOTTOM_PANEL_MIN_HEIGHT, BOTTOM_PANEL_MAX_HEIGHT))
        }
      />
      <div className="bottom-panel__header">
        <Tabs
          items={items}
          activeKey={activeTab}
          onChange={(tab) => (tab === 'terminal' ? showTerminal() : setBottomPanelTab(tab))}
        />
        <IconButton
          size="sm"
          label={t('panel.close')}
          icon={<X />}
          onClick={() => setBottomPanelVisible(false)}
        />
      </div>
      {BOTTOM_PANEL_TABS.filter(({ id, staysMounted }) => staysMounted || id === activeTab).map(
        ({ id, label, View }) => (
          <div
            key={id}
            className="bottom-panel__body"
            role="tabpanel"
            aria-label={t(label)}
            hidden={id !== activeTab}
          >
            <View />
          </div>
        ),
      )}
    </section>
  )
}
