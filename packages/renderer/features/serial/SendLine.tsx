import { errorText } from '@larkspan/core/result.ts'
import { useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { Input } from '../../base/kit/Input.tsx'
import { showToast } from '../../base/kit/showToast.ts'
import { simulationStore } from '../simulator/simulationStore.ts'
import { useShowsSimulation } from './useShownLines.ts'

/** The field from which a message goes to the board. One that could not be sent stays in it. */
export function SendLine({ ending }: { ending: string }) {
  const t = useText()
  const showsSimulation = useShowsSimulation()
  const [message, setMessage] = useState('')

  async function send() {
    if (!message) return
    try {
      if (!showsSimulation) await bridge.monitor.send(message + ending)
      else if (!simulationStore.getState().sendSerial(message + ending))
        return showToast(t('serial.simNotReady'))
      setMessage((now) => (now.startsWith(message) ? now.slice(message.length) : now))
    } catch (error) {
      showToast(t('serial.sendFailed', { msg: errorText(error) }))
    }
  }

  return (
    <form
      className="monitor__send"
      onSubmit={(event) => {
        event.preventDefault()
        void send()
      }}
    >
      <Input
        size="sm"
        value={message}
        placeholder={t('monitor.placeholder')}
        ariaLabel={t('monitor.placeholder')}
        onChange={(event) => setMessage(event.target.value)}
      />
      <Button size="sm" type="submit">
        {t('monitor.send')}
      </Button>
    </form>
  )
}
