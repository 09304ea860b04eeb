import './terminal.css'
import { useEffect, useRef } from 'react'

/** Loads the emulator and starts the shell when it is first seen: while hidden it has no size. */
export function TerminalPanel() {
  const screen = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const container = screen.current!
    let takeDown: (() => void) | undefined
    const waiting = new ResizeObserver(async () => {
      if (container.offsetHeight === 0) return
      const { createTerminal } = await import('./createTerminal.ts')
      if (takeDown || container.offsetHeight === 0) return
      takeDown = createTerminal(container)
      waiting.disconnect()
    })
    waiting.observe(container)
    return () => {
      waiting.disconnect()
      takeDown?.()
    }
  }, [])
  return (
    <div className="terminal-panel">
      <div ref={screen} />
    </div>
  )
}
