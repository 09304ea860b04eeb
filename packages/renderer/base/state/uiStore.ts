/** Page-wide state of the interface: which panels show and how wide, which dialogs are open. */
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

/** An agent's isolated copy of a project, shown in the editor in place of the real one. */
export interface WorktreeView {
  sessionId: string
  path: string
  realPath: string
}

interface UiFields extends PersistedLayout, Columns, ColumnWishes {
  /** The left panel lies over the editor, which leaves it no room, until the user goes on beside it. */
  leftPanelOver: boolean
  /** The workspace folder of this run: the open project's parent. */
  currentWorkspace: string
  /** The chosen sub-tab of each plugin's panel, by plugin id. */
  pluginTab: Record<string, string>
  pluginViewTab: 'market' | 'installed'
  /** A command that the terminal runs when it opens. */
  pendingTerminalCommand: string | null
  newProjectOpen: boolean
  newProjectPresetType: string | null
  cloneProjectOpen: boolean
  commandPaletteOpen: boolean
  symbolSearchOpen: boolean
  settingsOpen: boolean
  settingsInitialTab: string
  worktreeView: WorktreeView | null
  scopeOpen: boolean
  /** The background session that the AI column shows in place of the chat. */
  agentPanelSessionId: string | null
  agentPeekRequest: string | null
  /** Each increase gives the AI composer the keyboard. */
  aiFocusTick: number
  /** Each increase folds the chat's older work logs. */
  collapseEpoch: number
}

type Setters<Field extends keyof UiFields> = {
  [Name in Field as `set${Capitalize<Name>}`]: (value: UiFields[Name]) => void
}

interface UiActions
  extends Setters<
    | 'currentWorkspace'
    | keyof PersistedLayout
    | keyof Columns
    | 'pluginViewTab'
    | 'pendingTerminalCommand'
    | 'newProjectOpen'
    | 'newProjectPresetType'
    | 'cloneProjectOpen'
    | 'commandPaletteOpen'
    | 'symbolSearchOpen'
    | 'settingsOpen'
    | 'worktreeView'
    | 'agentPanelSessionId'
  > {
  toggleLeftPanel(): void
  toggleEditor(): void
  resetEditor(): void
  setPluginTab(pluginId: string, tab: string): void
  openSettings(section: string): void
  toggleScope(): void
  focusAI(): void
  bumpCollapseEpoch(): void
  openAgentPeek(sessionId: string): void
  /** Answers the waiting request once. */
  consumeAgentPeekRequest(): string | null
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
    pluginTab: {},
    pluginViewTab: 'market',
    pendingTerminalCommand: null,
    newProjectOpen: false,
    newProjectPresetType: null,
    cloneProjectOpen: false,
    commandPaletteOpen: false,
    symbolSearchOpen: false,
    settingsOpen: false,
    settingsInitialTab: 'general',
    worktreeView: null,
    scopeOpen: true,
    agentPanelSessionId: null,
    agentPeekRequest: null,
    aiFocusTick: 0,
    collapseEpoch: 0,

    setCurrentWorkspace: setter('currentWorkspace'),
    setBottomPanelVisible: setter('bottomPanelVisible'),
    setBottomPanelHeight: setter('bottomPanelHeight'),
    setPluginViewTab: setter('pluginViewTab'),
    setPendingTerminalCommand: setter('pendingTerminalCommand'),
    setNewProjectOpen: setter('newProjectOpen'),
    setNewProjectPresetType: setter('newProjectPresetType'),
    setCloneProjectOpen: setter('cloneProjectOpen'),
    setCommandPaletteOpen: setter('commandPaletteOpen'),
    setSymbolSearchOpen: setter('symbolSearchOpen'),
    setSettingsOpen: setter('settingsOpen'),
    setWorktreeView: setter('worktreeView'),
    setAgentPanelSessionId: setter('agentPanelSessionId'),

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
    setPluginTab: (pluginId, tab) => set({ pluginTab: { ...get().pluginTab, [pluginId]: tab } }),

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
    toggleScope: () => set({ scopeOpen: !get().scopeOpen }),
    focusAI: () => set({ aiFocusTick: get().aiFocusTick + 1 }),
    bumpCollapseEpoch: () => set({ collapseEpoch: get().collapseEpoch + 1 }),
    openAgentPeek(agentPeekRequest) {
      set({ agentPeekRequest })
      get().setLeftPanelTab('agents')
    },
    consumeAgentPeekRequest() {
      const request = get().agentPeekRequest
      if (request !== null) set({ agentPeekRequest: null })
      return request
    },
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
