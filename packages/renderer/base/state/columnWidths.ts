/**
 * The widths of the main row, in pixels: activity bar, left panel, editor column, and the AI column, which takes
 * what is left. An editor width of 0 means that the editor column is hidden.
 */
import { clamp } from '../kit/clamp.ts'

export const LEFT_PANEL_MIN_WIDTH = 200
export const LEFT_PANEL_MAX_WIDTH = 480
export const DEFAULT_LEFT_PANEL_WIDTH = 260
/** A drag that would leave the left panel narrower than this hides it. */
const LEFT_PANEL_COLLAPSE_WIDTH = 140
const AI_COLUMN_MIN_WIDTH = 300
/** Where the left panel would leave the editor less, it folds. */
const EDITOR_ROOM = 200
/** An editor column that is shown stays in sight in the narrowest window. */
const EDITOR_LEAST_WIDTH = 150
const ACTIVITY_BAR_WIDTH = 36
const WORKBENCH_SIDE_PADDING = 10
const SPLITTER_WIDTH = 3
const FALLBACK_WINDOW_WIDTH = 1400
const DEFAULT_EDITOR_SHARE = 0.7

export interface Columns {
  leftPanelVisible: boolean
  leftPanelWidth: number
  editorWidth: number
  editorMinWidth: number
}

/** What the user has asked for, whether or not the window has room for it now. */
export interface ColumnWishes {
  leftPanelWished: boolean
  /** Null for an editor column that was never dragged: it gets its share. */
  editorWish: number | null
}

type LeftPanel = Pick<Columns, 'leftPanelVisible' | 'leftPanelWidth'>

const currentWindowWidth = () => globalThis.innerWidth || FALLBACK_WINDOW_WIDTH

/** The widest editor column that leaves the AI column its least width. */
export function maxEditorWidth(left: LeftPanel, windowWidth = currentWindowWidth()): number {
  return Math.max(0, freeWidth(left, windowWidth) - AI_COLUMN_MIN_WIDTH)
}

export function defaultEditorWidth(left: LeftPanel, windowWidth = currentWindowWidth()): number {
  const share = Math.round(freeWidth(left, windowWidth) * DEFAULT_EDITOR_SHARE)
  return clamp(share, 0, maxEditorWidth(left, windowWidth))
}

/** The editor column's width nearest to the wish; the window counts for more than the column's own minimum. */
export function fitEditorWidth(columns: Columns, wish: number | null): number {
  const share = Math.max(EDITOR_LEAST_WIDTH, defaultEditorWidth(columns))
  const most = Math.max(EDITOR_LEAST_WIDTH, maxEditorWidth(columns))
  return clamp(wish ?? share, columns.editorMinWidth, most)
}

/** Whether the left panel has its place beside a shown editor. */
export const hasRoomForBoth = ({ leftPanelWidth, editorWidth }: Columns): boolean =>
  editorWidth === 0 || maxEditorWidth({ leftPanelVisible: true, leftPanelWidth }) >= EDITOR_ROOM

/** The columns after the left panel's edge was dragged to a width. */
export function resizeLeftPanel(columns: Columns, wish: number, windowWidth = currentWindowWidth()): Columns {
  const { leftPanelVisible, leftPanelWidth, editorWidth, editorMinWidth } = columns
  if (!leftPanelVisible) return columns

  if (wish < LEFT_PANEL_COLLAPSE_WIDTH) {
    // The panel keeps its width for when it is shown again.
    const collapsed = { ...columns, leftPanelVisible: false }
    if (editorWidth === 0) return collapsed
    const widened = editorWidth + leftPanelWidth + SPLITTER_WIDTH
    return { ...collapsed, editorWidth: Math.min(widened, maxEditorWidth(collapsed, windowWidth)) }
  }

  // Beside a shown editor the two trade pixels and the AI column keeps its width; otherwise the AI column gives way.
  const shared = leftPanelWidth + editorWidth
  const room =
    editorWidth > 0
      ? shared - editorMinWidth
      : maxEditorWidth({ leftPanelVisible, leftPanelWidth: 0 }, windowWidth)
  const width = clamp(Math.min(wish, room), LEFT_PANEL_MIN_WIDTH, LEFT_PANEL_MAX_WIDTH)
  return { ...columns, leftPanelWidth: width, editorWidth: editorWidth > 0 ? shared - width : 0 }
}

/** What editor column and AI column have between them. */
function freeWidth({ leftPanelVisible, leftPanelWidth }: LeftPanel, windowWidth: number): number {
  const left = leftPanelVisible ? leftPanelWidth + SPLITTER_WIDTH : 0
  return windowWidth - WORKBENCH_SIDE_PADDING - ACTIVITY_BAR_WIDTH - left - SPLITTER_WIDTH
}
