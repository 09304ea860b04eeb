/*
 * Draws a section heading with a button that folds the section; the parent keeps the open state,
 * receives the wanted new state through onToggle and shows or hides the section's body itself.
 */
import type { ReactNode, Ref } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'

export interface Folding {
  isOpen: boolean
  onToggle(isOpen: boolean): void
  ref?: Ref<HTMLElement>
}

export function FoldingHeading({
  title,
  isOpen,
  onToggle,
  ref,
  children,
}: Folding & { title: string; children?: ReactNode }) {
  const t = useText()
  return (
    <header ref={ref} className="ui-heading">
      <h3>{title}</h3>
      {children}
      <Button
        className="ui-end"
        variant="ghost"
        size="sm"
        aria-expanded={isOpen}
        onClick={() => onToggle(!isOpen)}
      >
        {t(isOpen ? 'schedules.collapse' : 'schedules.expand')}
      </Button>
    </header>
  )
}
