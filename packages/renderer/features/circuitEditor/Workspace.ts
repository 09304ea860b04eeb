/** One sitting at the circuit editor: what is selected, how the drawing lies, and the user's commands. */
import { type Diagram, docToDiagram, findBoardParts } from '@larkspan/core/circuit/diagram.ts'
import { uniquePartId } from '@larkspan/core/circuit/diagramEdits.ts'
import { defaultAttrsFor } from '@larkspan/core/circuit/partAttributes.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { overlap, type Point } from '../circuitCanvas/geometry.ts'
import type { CircuitLayout } from '../circuitCanvas/useCircuitLayout.ts'
import { EditorDocument } from './EditorDocument.ts'
import { movedParts } from './movedParts.ts'
import {
  fitView,
  GRID_STEP,
  snapToGrid,
  toDrawingPoint,
  type ViewTransform,
  zoomAt,
} from './viewTransform.ts'

/** New parts go into rows of free places, from a little up and left of the middle. */
const PLACING = { offsetX: -40, offsetY: -30, step: 40, perRow: 6, tries: 64 }
/** Of most parts. How large a new one is, is known once it is drawn. */
const USUAL_SIZE = { w: 80, h: 80, rotate: 0 }

export interface WireDraft {
  start: Point
  end: Point
  targetPin?: string
  isValid: boolean
}

interface WorkspaceState {
  diagram: Diagram
  selectedParts: string[]
  /** Its index in the diagram. */
  selectedWire?: number
  wireDraft?: WireDraft
  view: ViewTransform
  showsGrid: boolean
}

const NOTHING_SELECTED = { selectedParts: [], selectedWire: undefined }

export class Workspace {
  readonly document: EditorDocument
  readonly store = makeStore<WorkspaceState>(() => ({
    ...NOTHING_SELECTED,
    diagram: { version: 1, parts: [], connections: [] },
    view: { scale: 1, x: 0, y: 0 },
    showsGrid: true,
  }))
  /** Set by the mat while it is drawn. */
  mat: { element: HTMLElement; layout: CircuitLayout } | undefined
  /** The drag under way. While parts or a wire hang on the pointer, the commands that edit wait. */
  drag: { kind: 'parts' | 'wire' | 'view'; cancel(): void } | undefined

  constructor(projectPath: string) {
    this.document = new EditorDocument(projectPath)
    this.document.store.subscribe(({ doc, loads }, before) => {
      if (doc && doc !== before.doc) this.store.setState({ diagram: docToDiagram(doc) })
      if (loads === before.loads) return
      this.drag?.cancel()
      // A part that is still there stays selected: the user may be writing into one of its fields.
      const { diagram, selectedParts } = this.state
      this.select({
        selectedParts: selectedParts.filter((id) => diagram.parts.some((part) => part.id === id)),
      })
    })
  }

  get state(): WorkspaceState {
    return this.store.getState()
  }

  select(selection?: Partial<Pick<WorkspaceState, 'selectedParts' | 'selectedWire'>>): void {
    this.store.setState({ ...NOTHING_SELECTED, ...selection })
  }

  undo = (): void => this.#editAndDeselect(() => this.document.undoEdit())

  redo = (): void => this.#editAndDeselect(() => this.document.redoEdit())

  /** The last board stays: the palette has none to put in its place. */
  deleteSelected = (): void =>
    this.#editAndDeselect(() => {
      const { diagram, selectedWire = -1, selectedParts } = this.state
      const wire = diagram.connections[selectedWire]
      const boards = findBoardParts(diagram).map(({ id }) => id)
      const lastBoard = boards.every((id) => selectedParts.includes(id)) ? boards[0] : undefined
      const ids = selectedParts.filter((id) => id !== lastBoard)
      this.document.commitEdit(
        wire ? { type: 'disconnect', from: wire.from, to: wire.to } : { type: 'remove', ids },
      )
    })

  rotateSelected = (): void => {
    if (this.drag) return
    this.document.commitEdit(
      ...this.state.selectedParts.map((id) => ({ type: 'rotate' as const, id, delta: 90 })),
    )
  }

  /** By one step of the grid, or one pixel. While the key is held down, all is one step of the history. */
  moveSelected(x: number, y: number, { isFine, isRepeated }: { isFine: boolean; isRepeated: boolean }): void {
    if (this.drag) return
    const { diagram, selectedParts } = this.state
    const parts = diagram.parts.filter(({ id }) => selectedParts.includes(id))
    const step = isFine ? 1 : GRID_STEP
    const edits = movedParts(parts, { x: x * step, y: y * step }, isFine)
    if (isRepeated) this.document.applyLiveEdit(...edits)
    else this.document.commitEdit(...edits)
  }

  addPart(type: string): void {
    const { doc } = this.document.store.getState()
    if (!doc) return
    const id = uniquePartId(doc, type)
    this.document.commitEdit({
      type: 'add',
      part: { id, type, ...this.#freePlace(), attrs: defaultAttrsFor(type) },
    })
    this.select({ selectedParts: [id] })
  }

  toggleGrid = (): void => this.store.setState({ showsGrid: !this.state.showsGrid })

  zoom(factor: number, about = this.#middle): void {
    this.store.setState({ view: zoomAt(this.state.view, about, factor) })
  }

  panBy(dx: number, dy: number): void {
    const { x, y, scale } = this.state.view
    this.store.setState({ view: { x: x + dx, y: y + dy, scale } })
  }

  fit = (): void => {
    if (!this.mat) return
    const { element, layout } = this.mat
    this.store.setState({ view: fitView(layout.bounds, { w: element.clientWidth, h: element.clientHeight }) })
  }

  /** Where the pointer is, from the mat's corner. */
  pointOnMat({ clientX, clientY }: MouseEvent): Point {
    const { left = 0, top = 0 } = this.mat?.element.getBoundingClientRect() ?? {}
    return { x: clientX - left, y: clientY - top }
  }

  get #middle(): Point {
    const { clientWidth = 0, clientHeight = 0 } = this.mat?.element ?? {}
    return { x: clientWidth / 2, y: clientHeight / 2 }
  }

  #editAndDeselect(edit: () => void) {
    if (this.drag) return
    edit()
    this.select()
  }

  #freePlace() {
    const { view, diagram } = this.state
    const { x, y } = toDrawingPoint(this.#middle, view)
    const { offsetX, offsetY, step, perRow, tries } = PLACING
    const places = Array.from({ length: tries }, (_, index) => ({
      left: Math.max(0, snapToGrid(x + offsetX)) + step * (index % perRow),
      top: Math.max(0, snapToGrid(y + offsetY)) + step * Math.floor(index / perRow),
    }))
    const boxes = this.mat?.layout.placed.map(({ box }) => box) ?? []
    const lowestInView = toDrawingPoint({ x: 0, y: 2 * this.#middle.y }, view).y - USUAL_SIZE.h
    return (
      places
        .filter(({ top }) => top <= lowestInView)
        .find((place) => !boxes.some((box) => overlap(box, { ...place, ...USUAL_SIZE }))) ??
      places.find(({ left, top }) => !diagram.parts.some((part) => part.left === left && part.top === top)) ??
      places.at(-1)
    )
  }
}
