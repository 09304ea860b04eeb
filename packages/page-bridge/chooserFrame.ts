/** Shows the desktop layer's file chooser over the page. The frame has an origin of its own: nothing here can read or click it. */

let shown: HTMLDialogElement | undefined

const FILL_WINDOW =
  'position:fixed;inset:0;width:100%;height:100%;max-width:none;max-height:none;margin:0;padding:0;border:0;background:none;overflow:hidden'

/** Shows the chooser at this address in place of the one before; without an address only takes that one away. */
export function showChooserFrame(address: string | undefined, cancel: () => void): void {
  shown?.close() // gives the focus back to where it was
  shown?.remove()
  shown = undefined
  if (!address) return

  const frame = document.createElement('iframe')
  const { theme = 'light' } = document.documentElement.dataset
  frame.src = `${address}?theme=${theme}`
  frame.name = 'chooser'
  frame.style.cssText = FILL_WINDOW
  frame.onload = () => frame.focus()

  shown = document.createElement('dialog')
  shown.style.cssText = FILL_WINDOW
  shown.oncancel = cancel
  shown.append(frame)
  document.body.append(shown)
  shown.showModal()
}
