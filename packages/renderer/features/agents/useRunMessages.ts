import type { DisplayMessage } from '@larkspan/core/types/conversation.ts'
import { useEffect, useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'

const WORKING_POLL_MS = 700

/** A run's live conversation; nothing until the first answer. A message that has not changed stays the same object, so its row is not drawn again. */
export function useRunMessages(sessionId: string, isWorking: boolean): DisplayMessage[] | undefined {
  const [messages, setMessages] = useState<DisplayMessage[]>()
  useEffect(() => {
    async function load() {
      const answer = await bridge.agents.messages(sessionId).catch(ignoreFailure)
      setMessages((shown = []) => (answer?.ok ? keepUnchanged(shown, answer.messages) : shown))
    }
    void load()
    const timer = isWorking ? setInterval(load, WORKING_POLL_MS) : undefined
    const stopListening = bridge.agents.onChanged(load)
    return () => {
      clearInterval(timer)
      stopListening()
    }
  }, [sessionId, isWorking])
  return messages
}

/** A conversation grows only at its end, so of those that are shown only the last can differ. */
function keepUnchanged(shown: DisplayMessage[], fresh: DisplayMessage[]): DisplayMessage[] {
  const isLastSame = JSON.stringify(shown.at(-1)) === JSON.stringify(fresh[shown.length - 1])
  const kept = isLastSame ? shown : shown.slice(0, -1)
  return kept.length === fresh.length ? kept : [...kept, ...fresh.slice(kept.length)]
}
