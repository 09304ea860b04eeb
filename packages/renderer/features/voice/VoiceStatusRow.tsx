import './voice.css'
import { Check, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { useNow } from '../../base/kit/useNow.ts'
import { cancelDictation, finishRecording, voiceStore } from './voiceStore.ts'

const STATUS_TEXTS = {
  requesting: 'ai.voice.permission',
  recording: 'ai.voice.recordingHint',
  encoding: 'ai.voice.processing',
  sending: 'ai.voice.recognizing',
} as const

/** Where the dictation stands. The children go before its two buttons. */
export function VoiceStatusRow({ children }: { children?: ReactNode }) {
  const t = useText()
  const state = voiceStore()
  if (state.status === 'idle') return null
  const isRecording = state.status === 'recording'
  const statusText = t(STATUS_TEXTS[state.status])
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press here leaves the caret in the input
    <div className="voice-status" onMouseDown={(event) => event.preventDefault()}>
      <span className={`ui-dot ui-tone--${isRecording ? 'error' : 'muted'}`} />
      {isRecording && <RecordingTime startedAt={state.startedAt} />}
      <div className="voice-status__texts" title={`${statusText}\n${t('ai.voice.notice')}`}>
        <div className="ui-cut" role="status">
          {statusText}
        </div>
        <div className="ui-cut ui-tone--muted">{t('ai.voice.notice')}</div>
      </div>
      {children}
      <IconButton size="sm" label={t('ai.voice.cancel')} icon={<X />} onClick={cancelDictation} />
      <IconButton
        size="sm"
        variant="primary"
        label={t('ai.voice.finish')}
        icon={<Check />}
        disabled={!isRecording}
        onClick={finishRecording}
      />
    </div>
  )
}

function RecordingTime({ startedAt }: { startedAt: number }) {
  const seconds = Math.max(0, Math.floor((useNow(250) - startedAt) / 1000))
  return <time>{`${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`}</time>
}
