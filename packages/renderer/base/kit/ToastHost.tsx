import { joinClasses } from './joinClasses.ts'
import { toastStore } from './showToast.ts'

/** Stays mounted while it is empty: screen readers announce only what is added to a region they know. */
export function ToastHost() {
  const toasts = toastStore((state) => state.toasts)
  return (
    <div className="toasts" aria-live="polite">
      {toasts.map(({ id, text, fading }) => (
        <div key={id} className={joinClasses('toast', fading && 'is-fading')}>
          {text}
        </div>
      ))}
    </div>
  )
}
