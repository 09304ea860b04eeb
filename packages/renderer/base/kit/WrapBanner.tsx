import './WrapBanner.css'
import { CircleX, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'

const ICONS = { warning: <TriangleAlert />, error: <CircleX />, success: null }

interface WrapBannerProps {
  tone: keyof typeof ICONS
  actions?: ReactNode
  children: ReactNode
}

/** A banner whose text must be read to the end. */
export function WrapBanner({ tone, actions, children }: WrapBannerProps) {
  return (
    <div className={`banner banner--wrap banner--${tone}`} role={tone === 'error' ? 'alert' : 'status'}>
      {ICONS[tone]}
      <span>{children}</span>
      {actions}
    </div>
  )
}
