/** The list of a folder's entries: picking with mouse and keys, and jumping to a name as it is typed. */
import { icon } from './icons.js'

const TYPING_PAUSE_MS = 800
const PAGE_ROWS = 10

export class EntryList {
  #element
  #isMultiple
  #onPick
  #entries = []
  #picked = new Set()
  /** The row that the keys move from, and the one that Shift extends from. */
  #active = -1
  #anchor = 0
  #typed = { text: '', at: 0 }

  constructor(element, { isMultiple, onPick, onOpen }) {
    this.#element = element
    this.#isMultiple = isMultiple
    this.#onPick = onPick
    element.ariaMultiSelectable = String(isMultiple)
    const indexOf = ({ target }) => [...element.children].indexOf(target.closest('[role=option]'))
    element.onclick = (event) => this.#pick(indexOf(event), event)
    element.ondblclick = (event) => indexOf(event) >= 0 && onOpen(this.#entries[indexOf(event)])
    element.onkeydown = (event) => this.#press(event, onOpen)
  }

  get picked() {
    return this.#entries.filter((_entry, index) => this.#picked.has(index))
  }

  show(entries) {
    this.#entries = entries
    const rows = document.createDocumentFragment()
    for (const [index, { name, isFolder }] of entries.entries()) {
      const row = Object.assign(document.createElement('div'), {
        id: `entry-${index}`,
        role: 'option',
        title: name,
      })
      row.className = isFolder ? 'chooser__row chooser__row--folder' : 'chooser__row'
      row.append(
        icon(isFolder ? 'folder' : 'file'),
        Object.assign(document.createElement('span'), { textContent: name }),
      )
      rows.append(row)
    }
    this.#element.replaceChildren(rows)
    this.#element.scrollTop = 0
    this.#picked = new Set()
    this.#active = -1
    this.#element.removeAttribute('aria-activedescendant')
  }

  #press(event, onOpen) {
    const last = this.#entries.length - 1
    const from = this.#active
    const moves = {
      ArrowDown: from + 1,
      ArrowUp: from - 1,
      PageDown: from + PAGE_ROWS,
      PageUp: from - PAGE_ROWS,
      Home: 0,
      End: last,
    }
    if (event.key in moves && !event.altKey) {
      this.#pick(Math.min(Math.max(moves[event.key], 0), last), { shiftKey: event.shiftKey })
    } else if (event.key === 'Enter') {
      onOpen(this.#entries[from])
    } else if (event.key.length === 1 && !event.ctrlKey && !event.metaKey) {
      const before = event.timeStamp - this.#typed.at < TYPING_PAUSE_MS ? this.#typed.text : ''
      this.#typed = { text: before + event.key.toLowerCase(), at: event.timeStamp }
      const match = this.#entries.findIndex(({ name }) => name.toLowerCase().startsWith(this.#typed.text))
      if (match >= 0) this.#pick(match, {})
    } else return
    event.preventDefault()
  }

  /** An index of -1, a click beside the rows, picks nothing. */
  #pick(index, { shiftKey, ctrlKey, metaKey }) {
    if (this.#isMultiple && shiftKey && index >= 0) {
      const first = Math.min(this.#anchor, index)
      this.#picked = new Set(
        Array.from({ length: Math.abs(index - this.#anchor) + 1 }, (_, step) => first + step),
      )
    } else {
      const addsToOthers = this.#isMultiple && (ctrlKey || metaKey)
      this.#picked = addsToOthers ? this.#picked.symmetricDifference(new Set([index])) : new Set([index])
      this.#anchor = Math.max(index, 0)
    }
    this.#active = index
    const rows = [...this.#element.children]
    for (const [at, row] of rows.entries()) row.ariaSelected = this.#picked.has(at) ? 'true' : null
    rows[index]?.scrollIntoView({ block: 'nearest' })
    this.#element.setAttribute('aria-activedescendant', rows[index]?.id ?? '')
    this.#onPick()
  }
}
