/** What the chat's last turn with changes did to the files. Nobody else asks the core process for it. */
import { joinStops } from '@larkspan/core/async/joinStops.ts'
import { asFailure } from '@larkspan/core/result.ts'
import { bridge } from '../../../base/bridge.ts'
import { editorStore, onFileSaved, onProjectSwitch } from '../../editor/editorStore.ts'
import { aiStore } from '../aiStore.ts'
import { type TurnState, turnStore } from './turnStore.ts'

let newest: Promise<void> | undefined

/** For whoever goes on with the new answer. Never rejects; a call that is overtaken ends with the later one. */
export function readLastChanges(): Promise<void> {
  const mine: Promise<void> = askCore().then((lastChanges) => {
    if (mine !== newest) return newest
    turnStore.setState({ lastChanges })
  })
  newest = mine
  return mine
}

async function askCore(): Promise<TurnState['lastChanges']> {
  const { currentSessionId } = aiStore.getState()
  const { project } = editorStore.getState()
  if (!currentSessionId || !project) return undefined
  try {
    return await bridge.git.review(currentSessionId, project.path)
  } catch (error) {
    return asFailure(error)
  }
}

/** Reads anew whenever the answer may be another. */
export function followLastChanges(): () => void {
  return joinStops(
    // A turn that the chat has given up may still be writing.
    turnStore.subscribe(
      (now, before) => now.running !== before.running && before.running?.ended.then(readLastChanges),
    ),
    // After an undo, a redo, a rewind or its end, and for each conversation that comes on screen.
    aiStore.subscribe(
      (now, before) =>
        (now.undoStack !== before.undoStack ||
          now.rewindBarrier !== before.rewindBarrier ||
          now.conversationEpoch !== before.conversationEpoch) &&
        readLastChanges(),
    ),
    onProjectSwitch(() => {
      turnStore.setState({ lastChanges: undefined })
      void readLastChanges()
    }),
    // The user may have taken a change back by hand.
    onFileSaved(readLastChanges),
    bridge.git.onChanged(readLastChanges),
  )
}
