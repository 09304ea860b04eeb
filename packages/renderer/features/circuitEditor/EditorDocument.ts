/** The circuit being edited, kept in step with `diagram.json`. Nobody else's change is overwritten without asking. */
import { DEFAULT_BOARD } from '@larkspan/core/circuit/boardPins.ts'
import { type DiagramDoc, parseDiagramDoc } from '@larkspan/core/circuit/diagramDoc.ts'
import { applyDiagramEdit, type EditOp } from '@larkspan/core/circuit/diagramEdits.ts'
import { detectJsonFormat, formatJsonLike, normalizeDiskText } from '@larkspan/core/json/jsonFormat.ts'
import { errorText } from '@larkspan/core/result.ts'
import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { preferences } from '../../base/state/preferences.ts'
import { inTurn } from '../editor/disk.ts'
import { drafts, type UnsavedFile } from '../editor/drafts.ts'
import { editorStore, readAgain } from '../editor/editorStore.ts'
import { keepEditsSoon } from '../editor/keepEdits.ts'
import { leaveCopy } from '../editor/keptTexts.ts'
import { baseName, isInside } from '../editor/paths.ts'
import { diagramPathOf, onDiagramChanged, readDiagramText } from './diagramFile.ts'

const AUTOSAVE_MS = 500
const RETRY_AFTER_MS = [1000, 2000, 3000]
/** What a project without the file begins with. */
const BARE_BOARD = JSON.stringify({
  version: 1,
  parts: [{ id: 'uno', type: DEFAULT_BOARD, left: 0, top: 0 }],
  connections: [],
})

interface DocumentState {
  /** Nothing while it loads, and when it could not be read. */
  doc?: DiagramDoc
  /** The one that is on disk, or that a new file begins with. */
  savedDoc?: DiagramDoc
  /** The file has been read or written. */
  isOnDisk: boolean
  /** Grows each time the document is taken from the disk. */
  loads: number
  undoStack: DiagramDoc[]
  redoStack: DiagramDoc[]
  isSaving: boolean
  hasConflict: boolean
  error: string
}

export class EditorDocument {
  readonly store = makeStore<DocumentState>(() => ({
    isOnDisk: false,
    loads: 0,
    undoStack: [],
    redoStack: [],
    isSaving: false,
    hasConflict: false,
    error: '',
  }))
  readonly #projectPath: string
  #format = detectJsonFormat('')
  /** The file as it was last read or written. */
  #savedText = ''
  #timer: ReturnType<typeof setTimeout> | undefined
  #retries = 0
  #isOpen = false

  constructor(projectPath: string) {
    this.#projectPath = projectPath
  }

  get #state() {
    return this.store.getState()
  }

  get #isDirty() {
    return this.#state.doc !== this.#state.savedDoc
  }

  /** Loads the file, with what a tab of it holds, and follows it. The returned function ends that, with a last save. */
  open(): () => void {
    this.#isOpen = true
    void editorStore.getState().saveAllDirty(diagramPathOf(this.#projectPath))
    const draft = { save: () => this.saveDiagram(), unsaved: () => this.#unsaved() }
    drafts.add(draft)
    inTurn(async () => {
      const text = await readDiagramText(this.#projectPath)
      this.#take(text ?? BARE_BOARD, text ?? '')
    }).catch((error) => this.store.setState({ error: errorText(error) }))
    const stopWatching = onDiagramChanged(
      () => this.#projectPath,
      () => void this.#followDisk(),
    )
    const stopKeeping = this.store.subscribe(keepEditsSoon)
    return () => {
      this.#isOpen = false
      drafts.delete(draft)
      stopWatching()
      stopKeeping()
      void this.#saveAtLast()
    }
  }

  /** Applies edits as one step of the history. False when they change nothing. */
  commitEdit(...ops: EditOp[]): boolean {
    const before = this.#state.doc
    const hasChanged = this.applyLiveEdit(...ops)
    if (before && hasChanged) this.pushUndoSnapshot(before)
    return hasChanged
  }

  /** The same without a step, for a drag, which pushes one at its end. */
  applyLiveEdit(...ops: EditOp[]): boolean {
    const before = this.#state.doc
    const doc = before && ops.reduce(applyDiagramEdit, before)
    if (doc !== before) this.#change({ doc })
    return doc !== before
  }

  pushUndoSnapshot(before: DiagramDoc): void {
    this.store.setState({ undoStack: [...this.#state.undoStack, before], redoStack: [] })
  }

  undoEdit(): void {
    const { doc, undoStack, redoStack } = this.#state
    if (doc && undoStack.length > 0)
      this.#change({
        doc: undoStack.at(-1),
        undoStack: undoStack.slice(0, -1),
        redoStack: [...redoStack, doc],
      })
  }

  redoEdit(): void {
    const { doc, undoStack, redoStack } = this.#state
    if (doc && redoStack.length > 0)
      this.#change({
        doc: redoStack.at(-1),
        redoStack: redoStack.slice(0, -1),
        undoStack: [...undoStack, doc],
      })
  }

  /** Answers whether the disk holds the document afterwards. Never rejects. */
  saveDiagram(): Promise<boolean> {
    clearTimeout(this.#timer)
    return this.#saving(async () => {
      if (!this.#isDirty || this.#state.hasConflict) return
      const onDisk = (await readDiagramText(this.#projectPath)) ?? ''
      if (normalizeDiskText(onDisk) === this.#comparisonForm()) this.#noteSaved(this.#state.doc, onDisk)
      else if (!this.#isAsSaved(onDisk) || !(await this.#write(onDisk || undefined))) {
        this.store.setState({ hasConflict: true })
        showToast(t('circuit.changedOutside'))
      }
    })
  }

  async overwriteDiagram(): Promise<void> {
    if (await this.#saving(async () => void (await this.#write()))) showToast(t('circuit.overwritten'))
  }

  /** Drops the edits and their history for what is on disk. When that cannot be read, a toast says why. */
  reloadDiagram(): Promise<void> {
    return inTurn(async () =>
      this.#reload(await bridge.project.readFile(diagramPathOf(this.#projectPath))),
    ).catch((error) => showToast(errorText(error)))
  }

  /** Saves, and answers whether the editor may close. */
  async requestClose(): Promise<boolean> {
    if (this.#state.hasConflict) showToast(t('circuit.resolveFirst'))
    return !this.#state.hasConflict && this.saveDiagram()
  }

  #comparisonForm = () => normalizeDiskText(formatJsonLike(this.#state.doc, this.#format))

  #isAsSaved = (text: string) => normalizeDiskText(text) === normalizeDiskText(this.#savedText)

  #unsaved(): UnsavedFile | undefined {
    if (!this.#isDirty) return undefined
    const filePath = diagramPathOf(this.#projectPath)
    return {
      // A tab may hold other edits of the same file.
      id: `circuit:${filePath}`,
      filePath,
      fileName: baseName(filePath),
      content: formatJsonLike(this.#state.doc, this.#format),
      savedContent: this.#savedText,
      isStale: this.#state.hasConflict,
      giveUp: () => this.store.setState({ doc: this.#state.savedDoc }),
    }
  }

  /** The editor can go without the user's word, as when the agent shows a file. What is not on disk goes on in a tab. */
  async #saveAtLast() {
    await this.saveDiagram()
    const file = this.#unsaved()
    if (!file) return
    const { filePath: path, content, savedContent } = file
    const { project, openFile, updateFileContent } = editorStore.getState()
    if (!project || !isInside(project.path, path)) return leaveCopy({ path, content, savedContent })
    openFile(path, this.#savedText, { inBackground: true })
    updateFileContent(path, content)
    showToast(t('circuit.leftInTab'))
    await inTurn(() => readAgain(path))
  }

  #change(changes: Partial<DocumentState>) {
    this.store.setState(changes)
    this.#retries = 0
    this.#saveIn(AUTOSAVE_MS)
  }

  #saveIn(delayMs: number | undefined) {
    clearTimeout(this.#timer)
    if (this.#isOpen && delayMs !== undefined)
      this.#timer = setTimeout(() => void this.saveDiagram(), delayMs)
  }

  #saving(work: () => Promise<void>): Promise<boolean> {
    return inTurn(async () => {
      this.store.setState({ isSaving: true })
      try {
        await work()
      } catch (error) {
        this.store.setState({ error: t('circuit.saveFailed', { message: errorText(error) }) })
        this.#saveIn(RETRY_AFTER_MS[this.#retries++])
      }
      this.store.setState({ isSaving: false })
      return !this.#isDirty && !this.#state.hasConflict
    })
  }

  /** Answers false where the file no longer holds the text that was seen in it. */
  async #write(seen?: string): Promise<boolean> {
    const { doc } = this.#state
    const [path, text] = [diagramPathOf(this.#projectPath), formatJsonLike(doc, this.#format)]
    if ((await bridge.project.writeFile(path, text, seen)) === false) return false
    this.#noteSaved(doc, text)
    // The watcher keeps quiet about the page's own writes.
    editorStore.getState().noteExternalChange(path, text)
    return true
  }

  #noteSaved(savedDoc: DiagramDoc | undefined, text: string) {
    this.#savedText = text
    this.store.setState({ savedDoc, isOnDisk: text !== '', hasConflict: false, error: '' })
  }

  /** Throws when the text is no circuit, and then changes nothing. */
  #take(text: string, onDisk = text) {
    const parsed = parseDiagramDoc(text, preferences.getState().language)
    if (!parsed.ok) throw new Error(parsed.error)
    this.#format = detectJsonFormat(text)
    this.store.setState({ doc: parsed.doc, undoStack: [], redoStack: [], loads: this.#state.loads + 1 })
    this.#noteSaved(parsed.doc, onDisk)
  }

  #reload(text: string) {
    this.#take(text)
    showToast(t('circuit.reloaded'))
  }

  #followDisk(): Promise<void> {
    return inTurn(async () => {
      // A file that is gone, or empty for now, is met by the next save.
      const text = await readDiagramText(this.#projectPath).catch(() => undefined)
      if (text === undefined || this.#isAsSaved(text)) return
      if (this.#state.doc && normalizeDiskText(text) === this.#comparisonForm())
        this.#noteSaved(this.#state.doc, text)
      else if (this.#isDirty) this.store.setState({ hasConflict: true })
      else this.#reload(text)
    }).catch((error) => showToast(errorText(error)))
  }
}
