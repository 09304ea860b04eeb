import type { ReactNode } from 'react'
import { joinClasses } from '../../base/kit/joinClasses.ts'

interface ChatLineProps {
  /** Something is under way. */
  isLive?: boolean
  title?: string
  actions?: ReactNode
  children: ReactNode
}

/** A notice above the composer. All have one height, so that nothing moves when one takes over from another. */
export function ChatLine({ isLive, title, actions, children }: ChatLineProps) {
  return (
    <div
      className={joinClasses('chat-line', isLive && 'chat-line--live')}
      role="status"
      title={title || undefined}
    >
      <span>{children}</span>
      {actions}
    </div>
  )
}
