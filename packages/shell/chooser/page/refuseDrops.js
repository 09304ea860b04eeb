/** In a frame: what is dropped does nothing, or some browsers would open it in place of the whole workbench. Text goes into fields. */
for (const type of ['dragover', 'drop']) {
  // Anew for each event, and so after whatever else listens: the page itself may take it.
  addEventListener(type, () => addEventListener(type, refuse, { once: true }), true)
}

function refuse(event) {
  const { dataTransfer, target } = event
  const isForField =
    !dataTransfer.types.includes('Files') && target.closest?.('input, textarea, [contenteditable]')
  if (event.defaultPrevented || isForField) return
  event.preventDefault()
  dataTransfer.dropEffect = 'none'
}
