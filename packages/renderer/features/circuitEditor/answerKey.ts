import { ZOOM_STEP } from './viewTransform.ts'
import type { Workspace } from './Workspace.ts'

const TAKES_KEYS = 'input:not([type=checkbox]), [role=combobox]'

/** The circuit editor's keys. Those typed into a field are left alone. */
export function answerKey(event: KeyboardEvent, workspace: Workspace, close: () => void): void {
  if (event.target instanceof Element && event.target.closest(TAKES_KEYS)) return
  const view: Record<string, () => void> = {
    '+': () => workspace.zoom(ZOOM_STEP),
    '=': () => workspace.zoom(ZOOM_STEP),
    '-': () => workspace.zoom(1 / ZOOM_STEP),
    f: workspace.fit,
    0: workspace.fit,
  }
  const move = (x: number, y: number) => () =>
    workspace.moveSelected(x, y, { isFine: event.shiftKey || event.altKey, isRepeated: event.repeat })
  const withModifier = { z: event.shiftKey ? workspace.redo : workspace.undo, y: workspace.redo }
  const plain = {
    r: workspace.rotateSelected,
    g: workspace.toggleGrid,
    delete: workspace.deleteSelected,
    backspace: workspace.deleteSelected,
    ...(workspace.state.selectedParts.length > 0 && {
      arrowleft: move(-1, 0),
      arrowright: move(1, 0),
      arrowup: move(0, -1),
      arrowdown: move(0, 1),
    }),
    escape() {
      if (!workspace.drag) close()
      else if (workspace.drag.kind === 'wire') workspace.drag.cancel()
    },
  }
  const actions: typeof view = { ...view, ...(event.ctrlKey || event.metaKey ? withModifier : plain) }
  const action = actions[event.key.toLowerCase()]
  if (!action) return
  event.preventDefault()
  action()
}
