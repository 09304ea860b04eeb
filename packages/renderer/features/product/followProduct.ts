/** Keeps the store in step with the open product's files, whoever writes them. */
import { joinStops } from '@larkspan/core/async/joinStops.ts'
import { bridge } from '../../base/bridge.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { coverStore } from '../editor/coverStore.ts'
import { onProjectSwitch, onTabsWritten } from '../editor/editorStore.ts'
import { enterProduct, productStore, refreshProduct } from './productStore.ts'
import { BOARD_COVER } from './showBoard.ts'

const SETTLE_MS = 300
const PRODUCT_PATH =
  /(^|[/\\])(spec\.md|project\.yaml|(spec|bom|constraints|shape|diagram)\.json|evidence\.jsonl)$|[/\\](firmware|design|hardware-package)[/\\]/i

export function followProduct(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined

  function refreshSoon() {
    clearTimeout(timer)
    if (productStore.getState().folder) timer = setTimeout(refreshProduct, SETTLE_MS)
  }
  function hear(paths: string[]) {
    if (paths.some((path) => PRODUCT_PATH.test(path))) refreshSoon()
  }

  return joinStops(
    onProjectSwitch((project) => {
      const isProduct = project?.projectType === 'product'
      enterProduct(isProduct ? project.path : '')
      if (project && !isProduct && uiStore.getState().leftPanelTab === 'product')
        uiStore.setState({ leftPanelTab: 'files' })
    }),
    bridge.project.onFsChanged(({ structural, changed, removed }) =>
      structural ? refreshSoon() : hear([...changed, ...removed]),
    ),
    // The watcher is silent about what the program writes itself: the agent's files, and the user's saves.
    bridge.ai.onFileChanged(({ path }) => hear([path])),
    onTabsWritten(hear),
    bridge.compile.onComplete(refreshSoon),
    // The circuit editor may have saved while the board was away.
    coverStore.subscribe(({ coverId }) => coverId === BOARD_COVER && refreshSoon()),
    () => clearTimeout(timer),
  )
}
