/*
 * Drives the column arithmetic, the shared store and the stored layout together, with a stubbed
 * window width and storage. The first two tables call the pure width functions; the later tests go
 * through the store's setters and resize events, which end in the same arithmetic. Each test
 * starts from the store's initial state, with the left panel shown and the editor hidden.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { type Columns, defaultEditorWidth, maxEditorWidth, resizeLeftPanel } from './columnWidths.ts'
import { loadPersistedLayout } from './persistedLayout.ts'
import { ensureEditorVisible, keepLayout, uiStore } from './uiStore.ts'

const localStorage = { getItem: vi.fn(), setItem: vi.fn() }
const columns: Columns = { leftPanelVisible: true, leftPanelWidth: 260, editorWidth: 700, editorMinWidth: 0 }
/**
 * Called anew for each look, since a state object kept from before a setter would show the old
 * values.
 */
const ui = uiStore.getState

beforeEach(() => {
  vi.resetAllMocks()
  vi.stubGlobal('innerWidth', 1400)
  vi.stubGlobal('window', Object.assign(new EventTarget(), { localStorage }))
  // The reset comes before `keepLayout` subscribes, so it writes nothing to storage; the window
  // stub has to be there by then, because `keepLayout` adds its resize listener to it.
  uiStore.setState(uiStore.getInitialState())
  // Vitest runs the returned function after the test, which ends the subscription and the
  // listener.
  return keepLayout()
})

// In the first row 1400 - 260 - 788 leaves 352 px beside the two columns. At 500 px that remainder
// no longer fits next to the panel, so the editor gets 0 and not a negative width.
test.each([
  [1400, true, 788, 762],
  [1400, false, 1051, 946],
  [1000, true, 388, 388],
  [500, true, 0, 0],
])(
  'in a window of %i px (left panel: %s) the editor gets at most %i, by default %i',
  (window, shown, most, usual) => {
    const left = { leftPanelVisible: shown, leftPanelWidth: 260 }
    expect([maxEditorWidth(left, window), defaultEditorWidth(left, window)]).toEqual([most, usual])
  },
)

/**
 * Each row changes `columns` (panel 260, editor 700), and what the panel gains the editor loses: a
 * wish of 300 takes 40, so 700 becomes 660. With an editor minimum of 560 just 140 can be taken,
 * which stops the panel at 400.
 */
const drags: [
  what: string,
  before: Partial<Columns>,
  wish: number,
  window: number,
  after: Partial<Columns>,
][] = [
  ['takes from the editor', {}, 300, 1400, { leftPanelWidth: 300, editorWidth: 660 }],
  ['stops at its narrowest', {}, 140, 1400, { leftPanelWidth: 200, editorWidth: 760 }],
  ['hides below that', {}, 139, 1400, { leftPanelVisible: false, editorWidth: 963 }],
  ['leaves a hidden editor hidden', { editorWidth: 0 }, 139, 1400, { leftPanelVisible: false }],
  [
    'stops where the editor does',
    { editorMinWidth: 560 },
    480,
    1400,
    { leftPanelWidth: 400, editorWidth: 560 },
  ],
  ['can squeeze the editor out', { editorWidth: 100 }, 480, 1400, { leftPanelWidth: 360, editorWidth: 0 }],
  ['stops at its widest', { editorWidth: 0 }, 900, 1400, { leftPanelWidth: 480 }],
  ['leaves the AI column its room', { editorWidth: 0 }, 480, 700, { leftPanelWidth: 348 }],
]
test.each(drags)('the dragged left panel %s', (_what, before, wish, window, after) => {
  expect(resizeLeftPanel({ ...columns, ...before }, wish, window)).toEqual({
    ...columns,
    ...before,
    ...after,
  })
})

function resizeWindow(width: number) {
  vi.stubGlobal('innerWidth', width)
  window.dispatchEvent(new Event('resize'))
}

test('the editor column follows its minimum, the left panel and the window, and gets its width back', () => {
  ui().setEditorMinWidth(560)
  expect(ui().editorWidth).toBe(0)
  ui().setLeftPanelVisible(false)
  ensureEditorVisible()
  expect(ui().editorWidth).toBe(946)
  ui().setLeftPanelTab('git')
  expect(ui()).toMatchObject({ leftPanelVisible: true, editorWidth: 762 })
  // The minimum of 560 lifts the 10, and the lifted width is also what is kept as the wish.
  ui().setEditorWidth(10)
  expect(ui().editorWidth).toBe(560)

  // At 1000 px the window allows 388, less than the minimum; the wish outlives the squeeze, so 560
  // returns at 1400.
  const widths = [1000, 1400].map((width) => {
    resizeWindow(width)
    return ui().editorWidth
  })
  expect(widths).toEqual([388, 560])
})

test('a narrow window folds the left panel for as long, and never hides a shown editor', () => {
  resizeWindow(600)
  expect(ui()).toMatchObject({ leftPanelVisible: true, editorWidth: 0 })
  ensureEditorVisible()
  // Without the panel the editor has 600 - 349 = 251 px. The panel is folded but still wished for,
  // which is why the wide window at the end brings it back.
  expect(ui()).toMatchObject({ leftPanelVisible: false, editorWidth: 251 })

  // With no room for both, choosing a tab lays the panel over the editor, whose width stays at
  // 251.
  ui().setLeftPanelTab('git')
  expect(ui()).toMatchObject({ leftPanelVisible: true, leftPanelOver: true, editorWidth: 251 })
  ensureEditorVisible()
  expect(ui()).toMatchObject({ leftPanelVisible: false, leftPanelOver: false })
  resizeWindow(300)
  expect(ui().editorWidth).toBe(150)

  resizeWindow(1400)
  expect(ui()).toMatchObject({ leftPanelVisible: true, leftPanelOver: false, editorWidth: 762 })
})

test('the AI column keeps its wished width when the left panel is dragged, and a panel over the editor takes none', () => {
  ensureEditorVisible()
  ui().setEditorWidth(600)
  // The panel gives up 60 px, and both the editor's width and its wish grow from 600 to 660, so
  // the rest stays at 540.
  ui().setLeftPanelWidth(200)
  expect(ui().editorWidth).toBe(660)
  resizeWindow(700)
  expect(ui().editorWidth).toBe(351)
  resizeWindow(1400)
  expect(ui()).toMatchObject({ leftPanelWidth: 200, editorWidth: 660 })

  resizeWindow(700)
  ui().setLeftPanelVisible(true)
  // Were the panel counted as beside the editor, 700 - 200 - 352 would allow just 148 px; lying
  // over it, it leaves room for the full 300.
  ui().setEditorWidth(300)
  expect(ui()).toMatchObject({ leftPanelOver: true, editorWidth: 300 })
})

test('the layout is stored when it changes, and comes back', () => {
  ui().openSettings('models')
  // Opening the settings changes the store but none of the persisted fields, so the two JSON texts
  // are equal and nothing is written.
  expect(localStorage.setItem).not.toHaveBeenCalled()
  ui().setLeftPanelTab('plugin:x')
  ui().setBottomPanelHeight(333)
  // Every write holds the whole layout, so the last one has both the tab and the height.
  const [key, json] = localStorage.setItem.mock.lastCall!
  localStorage.getItem.mockReturnValue(json)
  expect(key).toBe('pelorand.layout.v1')
  expect(loadPersistedLayout()).toMatchObject({ leftPanelTab: 'plugin:x', bottomPanelHeight: 333 })
})

test.each([
  ['{not json', {}],
  ['null', {}],
  [
    '{"leftPanelWidth":500,"leftPanelTab":"settings","bottomPanelTab":"monitor"}',
    { bottomPanelTab: 'monitor' },
  ],
  ['{"bottomPanelHeight":"300","bottomPanelVisible":false}', { bottomPanelVisible: false }],
])('of the stored layout %s only what makes sense is taken', (json, taken) => {
  // Taken while `getItem` still returns undefined, which reads as an empty layout.
  const defaults = loadPersistedLayout()
  localStorage.getItem.mockReturnValue(json)
  expect(loadPersistedLayout()).toEqual({ ...defaults, ...taken })
})

test('a full storage does not keep a change from showing', () => {
  localStorage.setItem.mockThrow(new Error('full'))
  // The tab differs from the default, so a write is tried and throws inside the store's
  // subscriber.
  ui().setBottomPanelTab('problems')
  expect(ui()).toMatchObject({ bottomPanelTab: 'problems' })
})
