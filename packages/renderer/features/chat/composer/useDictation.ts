import { type RefObject, useEffect, useEffectEvent } from 'react'
import { t } from '../../../base/i18n/text.ts'
import { showToast } from '../../../base/kit/showToast.ts'
import { isWritingIn } from '../../../base/kit/typingPause.ts'
import { isDictating, receiveTranscripts, voiceStore } from '../../voice/voiceStore.ts'
import { focusAtCaret } from './inputContent.ts'

/** Gives the input the keyboard when a dictation begins, so that Enter ends it, and then types its text. */
export function useDictation(input: RefObject<HTMLElement | null>, onTyped: () => void): void {
  const hasBegun = voiceStore(isDictating)
  useEffect(() => {
    if (hasBegun) focusAtCaret(input.current!)
  }, [hasBegun, input])

  const insertTranscript = useEffectEvent((text: string) => {
    const field = input.current!
    if (field.hidden) return showToast(t('ai.voice.writeBlocked'))
    if (isWritingIn('body') && document.activeElement !== field) {
      // The user has gone on elsewhere: with the keyboard here, their next Enter would send the message.
      field.append(text)
      field.dispatchEvent(new InputEvent('input', { bubbles: true }))
    } else {
      focusAtCaret(field)
      getSelection()!.collapseToEnd()
      document.execCommand('insertText', false, text)
    }
    onTyped()
  })
  useEffect(() => receiveTranscripts(insertTranscript), [])
}
