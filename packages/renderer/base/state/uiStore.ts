/** What all features share of the interface: which panels show and how wide, and the dialogs that several open. */
import { makeStore } from '../kit/makeStore.ts'
import {
  type Columns,
  type ColumnWishes,
  fitEditorWidth,
  hasRoomForBoth,
  resizeLeftPanel,
} from './columnWidths.ts'
import {
  type BottomTab,
  type LeftTab,
  loadPersistedLayout,
  type PersistedLayout,
  persistLayout,
} from './persistedLayout.ts'

export type { BottomTab, LeftTab }

interface UiFields extends PersistedLayout, Columns, ColumnWishes {
  /** The left panel lies over the editor, which leaves it no room, until the user goes on beside it. */
  leftPanelOver: boolean
  /** The workspace folder of this run: the open project's parent. */
  currentWorkspace: string
  newProjectOpen: boolean
  newProjectPresetType: string | null
  cloneProjectOpen: boolean
  settingsOpen: boolean
  settingsInitialTab: string
}

type Setters<Field extends keyof UiFields> = {
  [Name in Field as `set${Capitalize<Name>}`]: (value: UiFields[Name]) => void
}

interface UiActions
  extends Setters<
    | 'currentWorkspace'
    | keyof PersistedLayout
    | keyof Columns
    | 'newProjectOpen'
    | 'newProjectPresetType'
    | 'cloneProjectOpen'
    | 'settingsOpen'
  > {
  toggleLeftPanel(): void
  toggleEditor(): void
  resetEditor(): void
  openSettings(section: string): void
}

export const uiStore = makeStore<UiFields & UiActions>((set, get) => {
  const setter =
    <Name extends keyof UiFields>(name: Name) =>
    (value: UiFields[Name]) =>
      set({ [name]: value })

  return {
    ...loadPersistedLayout(),
    leftPanelVisible: true,
    leftPanelWished: true,
    leftPanelOver: false,
    editorWidth: 0,
    editorWish: null,
    editorMinWidth: 0,

    currentWorkspace: '',
    newProjectOpen: false,
    newProjectPresetType: null,
    cloneProjectOpen: false,
    settingsOpen: false,
    settingsInitialTab: 'general',

    setCurrentWorkspace: setter('currentWorkspace'),
    setBottomPanelVisible: setter('bottomPanelVisible'),
    setBottomPanelHeight: setter('bottomPanelHeight'),
    setNewProjectOpen: setter('newProjectOpen'),
    setNewProjectPresetType: setter('newProjectPresetType'),
    setCloneProjectOpen: setter('cloneProjectOpen'),
    setSettingsOpen: setter('settingsOpen'),

    setLeftPanelVisible(leftPanelVisible) {
      if (leftPanelVisible === get().leftPanelVisible) return
      if (hasRoomForBoth(get())) set({ leftPanelWished: leftPanelVisible })
      else set({ leftPanelVisible, leftPanelOver: leftPanelVisible })
      fitColumns()
    },
    setLeftPanelTab(leftPanelTab) {
      set({ leftPanelTab })
      get().setLeftPanelVisible(true)
    },
    toggleLeftPanel: () => get().setLeftPanelVisible(!get().leftPanelVisible),
    setLeftPanelWidth(width) {
      const { leftPanelWidth, editorWish } = get()
      const columns = resizeLeftPanel(get(), width)
      // The editor's edge stays where the user wished it.
      const traded = leftPanelWidth - columns.leftPanelWidth
      set({
        ...columns,
        leftPanelWished: columns.leftPanelVisible,
        editorWish: editorWish && editorWish + traded,
      })
    },
    setBottomPanelTab: (bottomPanelTab) => set({ bottomPanelTab, bottomPanelVisible: true }),

    setEditorWidth(width) {
      const { leftPanelVisible, leftPanelOver } = get()
      const leftPanelBeside = leftPanelVisible && !leftPanelOver
      const editorWidth = fitEditorWidth({ ...get(), leftPanelVisible: leftPanelBeside }, width)
      set({ editorWidth, editorWish: editorWidth })
    },
    setEditorMinWidth(width) {
      set({ editorMinWidth: Math.max(0, Math.round(width)) })
      fitColumns()
    },
    resetEditor() {
      set({ editorWidth: fitEditorWidth(get(), null), editorWish: null })
      fitColumns()
    },
    toggleEditor() {
      if (get().editorWidth === 0) return get().resetEditor()
      set({ editorWidth: 0 })
      fitColumns()
    },

    openSettings: (settingsInitialTab) => set({ settingsOpen: true, settingsInitialTab }),
  }
})

/** Shows a hidden editor column at its default width, and uncovers one that is shown. */
export function ensureEditorVisible(): void {
  const { editorWidth, resetEditor } = uiStore.getState()
  if (editorWidth === 0) resetEditor()
  else uncoverEditor()
}

/** Puts away a left panel that lies over the editor. */
export function uncoverEditor(): void {
  if (uiStore.getState().leftPanelOver) uiStore.getState().setLeftPanelVisible(false)
}

/** Keeps the columns inside the window and the layout in local storage, until the returned function is called. */
export function keepLayout(): () => void {
  const stopPersisting = uiStore.subscribe(persistLayout)
  window.addEventListener('resize', fitColumns)
  return () => {
    stopPersisting()
    window.removeEventListener('resize', fitColumns)
  }
}

/** Shows of what the user has wished as much as the window has room for. */
function fitColumns(): void {
  const ui = uiStore.getState()
  const hasRoom = hasRoomForBoth(ui)
  const leftPanelOver = ui.leftPanelOver && !hasRoom
  const leftPanelBeside = ui.leftPanelWished && hasRoom
  const columns = { ...ui, leftPanelVisible: leftPanelBeside }
  uiStore.setState({
    leftPanelOver,
    leftPanelVisible: leftPanelBeside || leftPanelOver,
    editorWidth: ui.editorWidth && fitEditorWidth(columns, ui.editorWish),
  })
}
