import './terminal.css'
import { useEffect, useRef } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { editorStore } from '../editor/editorStore.ts'
import { programStore } from './shellSession.ts'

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
      <Whereabouts />
      <div ref={screen} />
    </div>
  )
}

/** Names the folder of a terminal that has stayed behind in another project. */
function Whereabouts() {
  const t = useText()
  const project = editorStore((state) => state.project?.path)
  const folder = programStore((state) => state.program?.folder)
  return project && folder && folder !== project ? <p>{t('terminal.elsewhere', { folder })}</p> : null
}
