import './Palette.css'
import { type MouseEvent, type ReactNode, useRef } from 'react'
import { joinClasses } from './joinClasses.ts'
import { useModalFocusTrap } from './useModalFocusTrap.ts'

interface PaletteProps {
  label: string
  className?: string
  onClose(): void
  children: ReactNode
}

/** The frame of a search box with its hits, above the workbench. Escape and a press beside it close it. */
export function Palette({ label, className, onClose, children }: PaletteProps) {
  const frame = useRef<HTMLDivElement>(null)
  useModalFocusTrap(true, onClose, frame)

  /** The keyboard stays in the search box wherever the press lands. */
  function press(event: MouseEvent) {
    if (!(event.target instanceof HTMLInputElement)) event.preventDefault()
    if (event.target === event.currentTarget) onClose()
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has Escape
    <div className={joinClasses('palette__overlay', className)} onMouseDown={press}>
      <div ref={frame} className="ui-dialog palette" role="dialog" aria-modal="true" aria-label={label}>
        {children}
      </div>
    </div>
  )
}
