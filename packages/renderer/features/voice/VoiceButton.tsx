import { Mic, MicOff } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { Row } from '../../base/kit/Row.tsx'
import { showToast } from '../../base/kit/showToast.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { openSignIn } from '../modelAccess/account.ts'
import { canRecord } from './recordMicrophone.ts'
import { needsSignIn, useIsSpeechSetUp } from './speechServices.ts'
import { startDictation } from './voiceStore.ts'

/** Starts a dictation, or leads to where it is set up. A press leaves the caret where it is. */
export function VoiceButton({ disabled, inMenu }: { disabled: boolean; inMenu?: boolean }) {
  const t = useText()
  const isSetUp = useIsSpeechSetUp()
  const label = t(isSetUp ? 'ai.voice.ready' : 'ai.voice.unconfigured')

  function openSetUp() {
    showToast(t('ai.voice.notConfigured'))
    uiStore.getState().openSettings('voice')
  }

  function dictate() {
    if (!needsSignIn()) return startDictation()
    showToast(t('ai.voice.signInFirst'))
    openSignIn()
  }

  const control = {
    icon: isSetUp ? <Mic /> : <MicOff />,
    disabled: disabled || !canRecord(),
    onClick: isSetUp ? dictate : openSetUp,
  }
  return inMenu ? (
    <section>
      <Row role="menuitem" title={label} {...control}>
        {label}
      </Row>
    </section>
  ) : (
    <IconButton size="sm" label={label} onMouseDown={(event) => event.preventDefault()} {...control} />
  )
}
