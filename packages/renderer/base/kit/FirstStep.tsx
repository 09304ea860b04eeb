import './FirstStep.css'
import type { ReactNode } from 'react'
import { InfoTip } from './InfoTip.tsx'

interface FirstStepProps {
  icon: ReactNode
  title: string
  /** Explains the title on demand. */
  tip: string
  children: ReactNode
}

/** Fills a side panel that has nothing to show yet: one large button for the first step, and rows for other ways. */
export function FirstStep({ icon, title, tip, children }: FirstStepProps) {
  return (
    <div className="first-step">
      {icon}
      <div className="first-step__title">
        {title}
        <InfoTip text={tip} />
      </div>
      {children}
    </div>
  )
}
