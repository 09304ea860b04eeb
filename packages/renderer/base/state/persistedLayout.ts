/** The part of the layout that outlives a reload, in the page's local storage. Nothing here ever stops the page. */
import { DEFAULT_LEFT_PANEL_WIDTH, LEFT_PANEL_MAX_WIDTH, LEFT_PANEL_MIN_WIDTH } from './columnWidths.ts'

const STORAGE_KEY = 'pelorand.layout.v1'
const LEFT_TABS = ['files', 'agents', 'plugins', 'git', 'product'] as const
const BOTTOM_TABS = ['output', 'problems', 'monitor', 'plotter', 'terminal'] as const

export const BOTTOM_PANEL_MIN_HEIGHT = 100
export const BOTTOM_PANEL_MAX_HEIGHT = 600

export type LeftTab = (typeof LEFT_TABS)[number] | `plugin:${string}`
export type BottomTab = (typeof BOTTOM_TABS)[number]

export interface PersistedLayout {
  leftPanelTab: LeftTab
  leftPanelWidth: number
  bottomPanelVisible: boolean
  bottomPanelTab: BottomTab
  bottomPanelHeight: number
}

/** The stored layout; each field that is missing or senseless gets its default. */
export function loadPersistedLayout(): PersistedLayout {
  const { leftPanelTab, leftPanelWidth, bottomPanelVisible, bottomPanelTab, bottomPanelHeight } = readStored()
  return {
    leftPanelTab: isLeftTab(leftPanelTab) ? leftPanelTab : 'files',
    leftPanelWidth: isBetween(leftPanelWidth, LEFT_PANEL_MIN_WIDTH, LEFT_PANEL_MAX_WIDTH)
      ? leftPanelWidth
      : DEFAULT_LEFT_PANEL_WIDTH,
    bottomPanelVisible: bottomPanelVisible !== false,
    bottomPanelTab: BOTTOM_TABS.find((tab) => tab === bottomPanelTab) ?? 'output',
    bottomPanelHeight: isBetween(bottomPanelHeight, BOTTOM_PANEL_MIN_HEIGHT, BOTTOM_PANEL_MAX_HEIGHT)
      ? bottomPanelHeight
      : 200,
  }
}

/** Stores the layout if it differs from the one before. */
export function persistLayout(layout: PersistedLayout, previous: PersistedLayout): void {
  const json = toJson(layout)
  if (json === toJson(previous)) return
  try {
    window.localStorage.setItem(STORAGE_KEY, json)
  } catch {
    // Storage is full or switched off: the layout still holds for this run.
  }
}

function readStored(): Record<string, unknown> {
  try {
    return JSON.parse(window.localStorage.getItem(STORAGE_KEY) ?? '{}') ?? {}
  } catch {
    return {}
  }
}

function toJson(layout: PersistedLayout): string {
  const { leftPanelTab, leftPanelWidth, bottomPanelVisible, bottomPanelTab, bottomPanelHeight } = layout
  return JSON.stringify({
    leftPanelTab,
    leftPanelWidth,
    bottomPanelVisible,
    bottomPanelTab,
    bottomPanelHeight,
  })
}

function isLeftTab(value: unknown): value is LeftTab {
  return typeof value === 'string' && (value.startsWith('plugin:') || LEFT_TABS.some((tab) => tab === value))
}

function isBetween(value: unknown, least: number, most: number): value is number {
  return typeof value === 'number' && value >= least && value <= most
}
