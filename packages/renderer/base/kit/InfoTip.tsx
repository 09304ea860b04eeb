import { useId } from 'react'
import { joinClasses } from './joinClasses.ts'

interface InfoTipProps {
  text?: string
  size?: number
  /** The edge of the mark with which the bubble lines up. */
  align?: 'left' | 'right'
  className?: string
}

/** A small "?" that explains itself on hover and on focus. */
export function InfoTip({ text, size = 13, align = 'right', className }: InfoTipProps) {
  const bubbleId = useId()
  if (!text) return null
  return (
    <span
      className={joinClasses(`ui-info-tip ui-info-tip--${align}`, className)}
      style={{ width: size, height: size, fontSize: Math.max(9, Math.round(size * 0.72)) }}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: focus is how the keyboard opens the bubble
      tabIndex={0}
      aria-describedby={bubbleId}
    >
      ?
      <span id={bubbleId} className="ui-info-tip__bubble" role="tooltip">
        {text}
      </span>
    </span>
  )
}
