/** The open project and its tabs. No action drops a text that is not on disk, unless the user asked for just that. */
import type { UnsavedText } from '@larkspan/core/channels/project.ts'
import { errorCode, errorText } from '@larkspan/core/result.ts'
import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import { bridge, saveEditsWith } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { ensureEditorVisible } from '../../base/state/uiStore.ts'
import { coverStore, showCover, uncoverFiles } from './coverStore.ts'
import { enterProject, firstFileOf, inTurn, leaveProject, leaveWorkspace, readForTab } from './disk.ts'
import { drafts, unsavedDrafts } from './drafts.ts'
import { findKeptTexts, noteKept } from './keptTexts.ts'
import { isSameFile } from './paths.ts'
import {
  fingerprint,
  isImage,
  isMarkdown,
  isSvg,
  type Merge,
  namesOf,
  type OpenFile,
  textsOf,
} from './tabs.ts'
import { takeInChanges } from './takeInChanges.ts'
import { endTypingInEditor } from './typingInEditor.ts'

/** "stale": the banner asks which version of the file holds, and nothing was written. */
export type SaveOutcome = 'skipped' | 'saved' | 'failed' | 'stale'

export interface EditorState {
  project: ProjectInfo | null
  /** Its folder has been moved away or deleted by another program; nothing can be saved until it is back. */
  isProjectGone: boolean
  openFiles: OpenFile[]
  /** The text now on disk, for each tab whose file changed under unsaved edits; null where no file is left. */
  staleFiles: Record<string, string | null>
  previewIds: Record<string, boolean>
  activeFileId: string | null
  cursorLine: number
  cursorColumn: number

  /**
   * Saves all edits, then switches; throws, and stays, when one cannot be saved. The newest call wins. It shows the file at
   * `path`, or the project's first one.
   */
  openProject(project: ProjectInfo, path?: string): Promise<void>
  /** The same for a copy of the open project, whose files the tabs show already: they all stay, and so does the view. */
  goOnInCopy(copy: ProjectInfo): Promise<void>
  /** Saves all edits, then closes the project; answers false, and stays, when one cannot be saved. */
  closeSketch(): Promise<boolean>
  /** Lists the open project's files anew; the tabs stay as they are. */
  refreshProject(): Promise<void>
  /** Shows a text in the file's tab. A tab with unsaved edits keeps them and only comes forward. */
  openFile(path: string, text: string, options?: { readOnly?: boolean; inBackground?: boolean }): void
  closeFile(id: string): void
  /** Moves a tab, edits and all, to the new path of its file. */
  reassociateFile(oldId: string, newPath: string): void
  setActiveFile(id: string): void
  /** A text that undo or redo brings back may lack what others have written: then the tab becomes stale. */
  updateFileContent(id: string, text: string, options?: { isFromHistory?: boolean }): void
  /**
   * A clean tab takes the text from the disk. One with edits takes in the lines that others have changed elsewhere in
   * the file; where that would touch its own, it keeps them and becomes stale, unless the user has asked for the disk's.
   */
  noteExternalChange(id: string, diskText: string, options?: { diskWins?: boolean }): void
  /** A clean tab closes with its file; one with edits stays and becomes stale. */
  noteRemoval(id: string): void
  reloadFromDisk(id: string): void
  keepMyEdits(id: string): void
  /**
   * Never writes over another program's work that the tab has not taken in: until the user chooses, it is stale. A file
   * that was renamed or deleted comes back if the user has been told.
   */
  saveCurrentFile(): Promise<SaveOutcome>
  /**
   * Saves every tab, or one, until no edit is left, those typed meanwhile included. The user did not ask for it, so a
   * stale tab is not written over the other program's work: it comes forward with its banner, unless the save is to stay
   * in the background, and counts as failed.
   */
  saveAllDirty(onlyId?: string, inBackground?: boolean): Promise<{ saved: number; failed: number }>
  setPreview(id: string, isOn: boolean): void
  setCursorPosition(line: number, column: number): void
}

/** Without an active one, the first is. */
type Tabs = Pick<EditorState, 'openFiles'> &
  Partial<Pick<EditorState, 'activeFileId' | 'previewIds'> & { coverId: string | null }>

/** A request that is made within a turn would else wait for that turn's end, which waits for the request. */
const SAVE_LIMIT_MS = 30_000
const SAVE_TRIES = 5
/** An event of the window. */
const FILE_SAVED = 'pelorand:file-saved'

const switchListeners = new Set<(project: ProjectInfo | null) => void>()
const tabMoveListeners = new Set<(formerId: string, tab: OpenFile) => void>()
let latestSwitch = 0
let latestListing = 0
/** Why the last save failed, where the core has a sentence for it and not just the disk's error. */
let refusal: string | undefined

export const editorStore = makeStore<EditorState>((set, get) => ({
  project: null,
  isProjectGone: false,
  openFiles: [],
  staleFiles: {},
  previewIds: {},
  activeFileId: null,
  cursorLine: 1,
  cursorColumn: 1,

  openProject: (project, path = firstFileOf(project)?.path) =>
    enterAnew(project, async () => {
      const text = path === undefined ? undefined : await readForTab(path)
      return { openFiles: path === undefined || text === undefined ? [] : [newTab(path, text)] }
    }),

  goOnInCopy: (copy) => enterAnew(copy, async () => ({ ...get(), ...coverStore.getState() })),

  closeSketch() {
    latestSwitch++
    return inTurn(async () => {
      do {
        if (!(await saveBeforeLeaving())) return false
        await leaveProject()
      } while (hasEdits())
      const { project } = get()
      switchTo(null)
      if (project) await leaveWorkspace(project)
      return true
    })
  },

  async refreshProject() {
    const path = get().project?.path
    if (path === undefined) return
    const mine = ++latestListing
    try {
      const project = await bridge.project.listFiles(path)
      // A long listing takes as long to draw as to read, and a key that was pressed meanwhile comes in between.
      await new Promise((resolve) => setTimeout(resolve))
      if (mine === latestListing && get().project?.path === path) set({ project })
    } catch (error) {
      console.warn('[Editor] could not list the project:', error)
    }
  },

  openFile(path, text, { inBackground, ...options } = {}) {
    ensureEditorVisible()
    const tab = findTab(path)
    if (tab && !tab.dirty) settle(tab.id, text, text)
    if (!tab) set({ openFiles: [...get().openFiles, { ...newTab(path, text), ...options }] })
    if (!inBackground) set({ activeFileId: tab?.id ?? path })
  },

  closeFile(id) {
    const tab = findTab(id)
    if (!tab) return
    const { openFiles, activeFileId, previewIds, staleFiles } = get()
    const others = openFiles.filter((other) => other !== tab)
    const neighbour = others[openFiles.indexOf(tab)] ?? others.at(-1)
    set({
      openFiles: others,
      activeFileId: activeFileId === tab.id ? (neighbour?.id ?? null) : activeFileId,
      previewIds: without(previewIds, tab.id),
      staleFiles: without(staleFiles, tab.id),
    })
  },

  reassociateFile(oldId, newPath) {
    const tab = findTab(oldId)
    if (!tab) return
    const movedTab = { ...tab, ...namesOf(newPath) }
    for (const listener of tabMoveListeners) listener(tab.id, movedTab)
    const { openFiles, activeFileId, previewIds, staleFiles } = get()
    const moved = <T>(byId: Record<string, T>) =>
      tab.id in byId ? { ...without(byId, tab.id), [newPath]: byId[tab.id]! } : byId
    set({
      openFiles: openFiles.map((other) => (other === tab ? movedTab : other)),
      activeFileId: activeFileId === tab.id ? newPath : activeFileId,
      previewIds: moved(previewIds),
      staleFiles: moved(staleFiles),
    })
  },

  setActiveFile: (id) => set({ activeFileId: id }),

  updateFileContent(id, text, { isFromHistory } = {}) {
    const tab = findTab(id)
    if (!tab || tab.readOnly) return
    const { [tab.id]: diskText = tab.savedContent } = get().staleFiles
    const reached = isFromHistory && typeof diskText === 'string' && mergeReached(tab, text, diskText)
    if (reached === 'after') settle(tab.id, text, diskText!)
    else if (reached === 'before') {
      // Without a text from which both began, nothing is merged again that the user has just taken out.
      set({ openFiles: withTexts(tab.id, text, undefined) })
      ask(tab, diskText!)
    } else set({ openFiles: withTexts(tab.id, text, tab.savedContent) })
  },

  noteExternalChange(id, diskText, options) {
    const tab = findTab(id)
    if (!tab) return
    if (!tab.dirty || diskText === tab.content) return settle(tab.id, diskText, diskText)
    if (diskText === tab.savedContent) return settle(tab.id, tab.content, diskText)
    const merged = takeInChanges(tab, diskText)
    if (merged !== undefined) noteMerge(tab, merged, diskText)
    else if (options?.diskWins) settle(tab.id, diskText, diskText)
    else ask(tab, diskText)
  },

  noteRemoval(id) {
    const tab = findTab(id)
    if (tab?.dirty) return ask(tab, null)
    if (tab?.id === get().activeFileId) endTypingInEditor()
    get().closeFile(id)
  },

  reloadFromDisk(id) {
    const diskText = get().staleFiles[id]
    if (diskText === null) get().closeFile(id)
    else if (diskText !== undefined) settle(id, diskText, diskText)
  },

  keepMyEdits(id) {
    const [tab, diskText] = [findTab(id), get().staleFiles[id]]
    if (!tab || diskText === undefined) return
    settle(id, tab.content, diskText ?? undefined)
    const chosen = fingerprint(tab.content)
    changeTab(id, { merges: tab.merges?.filter(({ before }) => before !== chosen) })
  },

  async saveCurrentFile() {
    const tab = activeFileOf(get())
    if (!tab?.dirty) return 'skipped'
    const wasToldOfRemoval = get().staleFiles[tab.id] === null
    return inTurn(() => saveTab(tab.id, wasToldOfRemoval))
  },

  saveAllDirty: (onlyId, inBackground) => inTurn(() => saveEveryTab(onlyId, inBackground)),

  setPreview: (id, isOn) => set({ previewIds: { ...get().previewIds, [id]: isOn } }),

  setCursorPosition: (cursorLine, cursorColumn) => set({ cursorLine, cursorColumn }),
}))

saveEditsWith(async () => {
  const limit = new Promise((resolve) => setTimeout(resolve, SAVE_LIMIT_MS))
  await Promise.race([editorStore.getState().saveAllDirty(), limit])
  if (hasEdits()) throw new Error(whyNotSaved(t('editor.unsavedFirst')))
})

/** Selects the active tab. */
export const activeFileOf = (state: EditorState): OpenFile | undefined =>
  state.openFiles.find((tab) => tab.id === state.activeFileId)

/** Selects how the active tab is shown. SVG files start as pictures, Markdown files as text. */
export function activeViewOf({ activeFileId: id, previewIds }: EditorState): 'text' | 'picture' | 'markdown' {
  if (id === null) return 'text'
  if (isImage(id) || (isSvg(id) && (previewIds[id] ?? true))) return 'picture'
  return isMarkdown(id) && previewIds[id] ? 'markdown' : 'text'
}

/** The tab that shows a file, however its path is spelt. */
export const findTab = (path: string): OpenFile | undefined =>
  editorStore.getState().openFiles.find((tab) => isSameFile(tab.id, path))

export const hasEdits = (): boolean => editorStore.getState().openFiles.some((tab) => tab.dirty)

/** What to tell after a file could not be saved, if it was not the disk. */
export function whyFileNotSaved(diskTrouble: string): string {
  const { project, isProjectGone } = editorStore.getState()
  return project && isProjectGone ? t('editor.projectGone', { path: project.path }) : (refusal ?? diskTrouble)
}

/** What to tell after `saveAllDirty` has failed: a stale tab is no trouble with the disk. */
export function whyNotSaved(diskTrouble: string): string {
  const { openFiles, staleFiles } = editorStore.getState()
  const stale = [
    ...openFiles.filter(({ id }) => id in staleFiles),
    ...unsavedDrafts().filter(({ isStale }) => isStale),
  ]
  const names = stale.map(({ fileName }) => fileName).join(t('common.listSeparator'))
  return names ? t('editor.staleNotSaved', { names }) : whyFileNotSaved(diskTrouble)
}

/** Tells of each project that opens, and with null of a closing; not of a new listing of the same one. */
export function onProjectSwitch(listener: (project: ProjectInfo | null) => void): () => void {
  switchListeners.add(listener)
  return () => switchListeners.delete(listener)
}

/** Tells, just before, of each tab that goes on under another path. */
export function onTabMove(listener: (formerId: string, tab: OpenFile) => void): () => void {
  tabMoveListeners.add(listener)
  return () => tabMoveListeners.delete(listener)
}

/** Tells of tabs whose files have been written, by a save or by others. The watcher is silent about the page's saves. */
export function onTabsWritten(listener: (paths: string[]) => void): () => void {
  return editorStore.subscribe(({ openFiles }, before) => {
    if (openFiles === before.openFiles) return
    const wasWritten = ({ id, savedContent }: OpenFile) =>
      before.openFiles.some((tab) => tab.id === id && tab.savedContent !== savedContent)
    const written = openFiles.filter(wasWritten)
    if (written.length > 0) listener(written.map(({ id }) => id))
  })
}

/** Tells of each save by the page. */
export function onFileSaved(listener: (path: string) => void): () => void {
  const { window } = globalThis
  const hear = (event: Event) => listener((event as CustomEvent<string>).detail)
  window?.addEventListener(FILE_SAVED, hear)
  return () => window?.removeEventListener(FILE_SAVED, hear)
}

/** Tells a tab what is on disk now. To be run in its turn. */
export async function readAgain(id: string): Promise<void> {
  if (!findTab(id)) return
  const { noteExternalChange, noteRemoval } = editorStore.getState()
  try {
    noteExternalChange(id, await bridge.project.readFile(id))
  } catch (error) {
    console.warn('[Editor] could not read a file again:', id, error)
    // A tab that has no text from the disk is still to make its file.
    if (findTab(id)?.savedContent !== undefined && errorCode(error) === 'ENOENT') noteRemoval(id)
  }
}

const newTab = (path: string, text: string): OpenFile => ({ ...namesOf(path), ...textsOf(text, text) })

/** The tabs as the page had them when it last went away. */
function withEdits(tabs: OpenFile[], kept: UnsavedText[]): OpenFile[] {
  const edited = kept.map(({ path, content, savedContent }) => ({
    ...namesOf(path),
    ...textsOf(content, savedContent),
  }))
  const editedOf = ({ id }: OpenFile) => edited.find((tab) => isSameFile(tab.id, id))
  return [...new Set([...tabs.map((tab) => editedOf(tab) ?? tab), ...edited])]
}

/** Saves all edits, then switches to a project with the tabs that are found for it. */
async function enterAnew(project: ProjectInfo, findTabs: () => Promise<Tabs>): Promise<void> {
  const mine = ++latestSwitch
  await saveDrafts()
  return inTurn(async () => {
    if (mine !== latestSwitch) return
    let tabs: Tabs
    let kept: UnsavedText[]
    // What is typed while the new project is read must be saved too, and that takes the old workspace.
    do {
      if (!(await saveBeforeLeaving())) throw new Error(whyNotSaved(t('editor.switchAborted')))
      await enterProject(project)
      tabs = await findTabs()
      kept = await findKeptTexts(project.path)
    } while (hasEdits())
    if (mine !== latestSwitch) return
    ensureEditorVisible()
    switchTo(project, { ...tabs, openFiles: withEdits(tabs.openFiles, kept) })
    noteKept(kept)
    // What others have written since is taken in.
    for (const { path } of kept) await readAgain(path)
  })
}

function switchTo(
  project: ProjectInfo | null,
  { openFiles, activeFileId = openFiles[0]?.id ?? null, previewIds = {}, coverId = null }: Tabs = {
    openFiles: [],
  },
): void {
  editorStore.setState({
    project,
    isProjectGone: false,
    openFiles,
    activeFileId,
    staleFiles: {},
    previewIds,
  })
  uncoverFiles()
  for (const listener of switchListeners) listener(project)
  // Only now, so that the view reads the new place.
  if (coverId) showCover(coverId)
}

/** They save in turns of their own, so not during the switch. */
async function saveDrafts(): Promise<void> {
  const { project } = editorStore.getState()
  if (!project || unsavedDrafts().length === 0) return
  await inTurn(() => enterProject(project))
  for (const draft of drafts) await draft.save()
  if (unsavedDrafts().length > 0) throw new Error(whyNotSaved(t('editor.switchAborted')))
}

/** The core may already look at another project; after a failure it looks at the one that stays open. */
async function saveBeforeLeaving(): Promise<boolean> {
  const { project } = editorStore.getState()
  if (project && hasEdits()) await enterProject(project)
  return (await saveEveryTab()).failed === 0
}

async function saveEveryTab(
  onlyId?: string,
  inBackground?: boolean,
): Promise<{ saved: number; failed: number }> {
  refusal = undefined
  const [saved, failed] = [new Set<string>(), new Set<string>()]
  const isDue = ({ id, dirty }: OpenFile) => dirty && !failed.has(id) && isSameFile(id, onlyId ?? id)
  const next = () => editorStore.getState().openFiles.find(isDue)
  for (let tab = next(); tab; tab = next()) {
    const outcome = await saveTab(tab.id)
    if (outcome === 'stale') editorStore.getState().openFile(tab.id, tab.content, { inBackground })
    if (outcome === 'stale' || outcome === 'failed') failed.add(tab.id)
    else saved.add(tab.id)
  }
  return { saved: saved.size, failed: failed.size }
}

/** Takes in first what others have written. Where they write again and again, the save fails after a few tries. */
async function saveTab(id: string, bringsBack = false, tries = SAVE_TRIES): Promise<SaveOutcome> {
  // The watcher tells of a change only after a while, and on some drives never.
  await readAgain(id)
  const sent = findTab(id)
  if (!sent?.dirty) return 'skipped'
  const { [sent.id]: diskText } = editorStore.getState().staleFiles
  if (diskText !== undefined && !(diskText === null && bringsBack)) return 'stale'
  try {
    const seen = diskText === null ? undefined : sent.savedContent
    if ((await bridge.project.save(sent.filePath, sent.content, seen)) === false)
      return tries > 1 ? saveTab(id, bringsBack, tries - 1) : 'failed'
  } catch (error) {
    console.error('[Editor] 保存失败（编辑保留）：', sent.filePath, error)
    refusal = errorCode(error) ? undefined : errorText(error)
    return 'failed'
  }
  // Only what was sent is on disk: what was typed since is still unsaved.
  const tab = findTab(id)
  if (tab) {
    settle(tab.id, tab.content, sent.content)
    changeTab(tab.id, { isMergeTold: false })
  }
  window.dispatchEvent(new CustomEvent(FILE_SAVED, { detail: sent.filePath }))
  return 'saved'
}

/** The tab becomes stale: its banner asks which version holds. */
function ask({ id }: OpenFile, diskText: string | null): void {
  editorStore.setState(({ staleFiles }) => ({ staleFiles: { ...staleFiles, [id]: diskText } }))
}

function noteMerge(tab: OpenFile, merged: string, diskText: string): void {
  const merge = {
    before: fingerprint(tab.content),
    after: fingerprint(merged),
    diskText: fingerprint(diskText),
  }
  const merges = [...(tab.merges ?? []), merge]
  settle(tab.id, merged, diskText)
  changeTab(tab.id, { merges, isMergeTold: true })
  if (!tab.isMergeTold) showToast(t('editor.merged', { name: tab.fileName }))
}

/** Whether undo or redo has led to one side of a merge with what is on disk now. */
function mergeReached(
  { merges = [] }: OpenFile,
  text: string,
  diskText: string,
): 'before' | 'after' | undefined {
  if (merges.length === 0) return undefined
  const [reached, onDisk] = [fingerprint(text), fingerprint(diskText)]
  const isWhole = (merge: Merge) => merge.after === reached && merge.diskText === onDisk
  if (reached === onDisk || merges.some(isWhole)) return 'after'
  return merges.some((merge) => merge.before === reached) ? 'before' : undefined
}

/** Gives a tab its text and tells it what is on disk, which ends its being stale. */
function settle(id: string, content: string, diskText: string | undefined): void {
  editorStore.setState(({ staleFiles }) => ({
    openFiles: withTexts(id, content, diskText),
    staleFiles: without(staleFiles, id),
  }))
}

const withTexts = (id: string, content: string, savedContent: string | undefined): OpenFile[] =>
  withChanges(id, textsOf(content, savedContent))

function changeTab(id: string, changes: Partial<OpenFile>): void {
  editorStore.setState({ openFiles: withChanges(id, changes) })
}

function withChanges(id: string, changes: Partial<OpenFile>): OpenFile[] {
  return editorStore.getState().openFiles.map((tab) => (tab.id === id ? { ...tab, ...changes } : tab))
}

function without<T>(byId: Record<string, T>, id: string): Record<string, T> {
  const { [id]: _removed, ...others } = byId
  return others
}
