/** Tells the user that the page has no core process, and what to do. It needs nothing of the workbench but its tokens. */
import { connectionText } from './connectionText.ts'
import type { Disconnection } from './SocketTransport.ts'

const STYLE = `position:fixed;inset:56px 0 auto;z-index:2147483647;margin:0 auto;max-width:520px;padding:12px 16px;
  display:flex;gap:16px;align-items:center;border:0;border-radius:var(--radius-panel);box-shadow:var(--floating);
  background:var(--inverse,CanvasText);color:var(--on-inverse,Canvas)`
const BUTTON_STYLE = `flex:none;padding:4px 12px;border:0;border-radius:var(--radius);font:inherit;cursor:pointer;
  background:var(--accent-fill);color:var(--on-fill)`

let shown: HTMLDialogElement | undefined

/** Shows the notice for this trouble in place of the one before; without a trouble only takes that one away. */
export function showConnectionNotice(trouble?: Disconnection): void {
  if (trouble && shown?.dataset.trouble === trouble) return
  shown?.remove()
  shown = undefined
  if (!trouble) return

  shown = document.createElement('dialog')
  shown.dataset.trouble = trouble
  shown.role = 'alert'
  shown.style.cssText = STYLE
  shown.append(connectionText(`connection.${trouble}`))
  document.body.append(shown)

  if (trouble === 'displaced' || trouble === 'otherPageUnsaved') {
    const takeOver = document.createElement('button')
    takeOver.textContent = connectionText('connection.useHere')
    takeOver.style.cssText = BUTTON_STYLE
    takeOver.onclick = () => location.reload()
    shown.append(takeOver)
    shown.setAttribute('closedby', 'none')
    shown.showModal()
  } else {
    // Neither modal nor over the tabs: unsaved text can still be copied out.
    shown.style.inset = 'auto 0 40px'
    shown.open = true
  }
}
