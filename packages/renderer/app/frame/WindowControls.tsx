import type { WindowState } from '@larkspan/core/types/window.ts'
import { Copy, Minus, Square, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { roreruzOZI } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { isMac } from '../../base/isMac.ts'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'

const { windowControls } = roreruzOZI

/** Minimise, maximise and close, for a window around which the system draws no frame. macOS always keeps its own. */
export function WindowControls() {
  const t = useText()
  const [state, setState] = useState<WindowState>()
  useEffect(() => {
    if (isMac) return
    windowControls.getState().then(setState, ignoreFailure)
    return windowControls.onStateChanged(setState)
  }, [])
  if (!state?.frameless) return null

  return (
    <>
      <span className="toolbar__separator" />
      <div className="window-controls">
        <IconButton label={t('window.minimize')} icon={<Minus />} onClick={() => windowControls.minimize()} />
        <IconButton
          label={t(state.maximized ? 'window.restore' : 'window.maximize')}
          icon={state.maximized ? <Copy /> : <Square />}
          onClick={() => windowControls.toggleMaximize()}
        />
        <IconButton label={t('window.close')} icon={<X />} onClick={() => windowControls.close()} />
      </div>
    </>
  )
}
