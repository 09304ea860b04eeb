const FIELDS = ':is(input, textarea, button[role="combobox"]):enabled, iframe'
const PATIENCE_MS = 3_000

/** For a command that shows something there. The keyboard goes along, or what is typed next ends up in the sketch. */
export function inLeftPanel(show: () => void): () => void {
  return () => {
    show()
    focusLeftPanel()
  }
}

/**
 * Gives the keyboard to the first field of the left panel. One that comes over the network or from a plugin takes a
 * moment; what is typed until then must not end up in the sketch, so the panel itself takes it.
 */
function focusLeftPanel(): void {
  const startedAt = performance.now()
  // The panel that was asked for is drawn by then.
  requestAnimationFrame(() => {
    const panel = document.querySelector<HTMLElement>('#left-panel')
    panel?.focus()
    const look = () => {
      if (!panel || document.activeElement !== panel) return
      const field = panel.querySelector<HTMLElement>(FIELDS)
      if (field) field.focus()
      else if (performance.now() - startedAt < PATIENCE_MS) requestAnimationFrame(look)
    }
    look()
  })
}
