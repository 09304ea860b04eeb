/** What the chat does for as long as the page lives, whether or not its column has been drawn. */

import { joinStops } from '@larkspan/core/async/joinStops.ts'
import { bridge } from '../../base/bridge.ts'
import { forgetForms } from '../../base/kit/useKeptState.ts'
import { whenLeft } from '../../base/kit/whenLeft.ts'
import { onProjectSwitch } from '../editor/editorStore.ts'
import { followAccountService, onUserSwitch, refreshProfile, restoreSignIn } from '../modelAccess/account.ts'
import { loadProviders } from '../modelAccess/models.ts'
import { cancelDictation } from '../voice/voiceStore.ts'
import { followAgentMode } from './agentModes.ts'
import { aiStore, onConversationSwitch } from './aiStore.ts'
import { autoSaveSession } from './autoSaveSession.ts'
import { canSend, changeChat, composerStore, endEditing, forgetDraft } from './composer/composerStore.ts'
import { followAgentFiles } from './followAgentFiles.ts'
import { takeBackSession } from './history/deletedSessions.ts'
import { followUnsent, keepUnsent } from './keepMessages.ts'
import { newChat } from './sessions.ts'
import { notePlan } from './turn/decisions.ts'
import { expectTurn } from './turn/expectTurn.ts'
import { followLastChanges } from './turn/lastChanges.ts'
import { followRewind } from './turn/rewind.ts'
import { resetTurnStore, turnStore } from './turn/turnStore.ts'

export function startChat(): () => void {
  void loadProviders()
  void restoreSignIn()
  return joinStops(
    whenLeft(() => {
      void keepUnsent()
      void autoSaveSession()
    }),
    followAgentMode(),
    followAgentFiles(),
    followAccountService(),
    followLastChanges(),
    followRewind(),
    followUnsent(),
    // Who signs in to send what they have written finds it, and the chat that it is for.
    onUserSwitch((how) => {
      if (how === 'is somebody else') {
        forgetForms()
        forgetDraft()
      }
      if (how === 'leaves' || !canSend(composerStore.getState())) newChat()
    }),
    onConversationSwitch(resetTurnStore),
    onConversationSwitch(() => changeChat(aiStore.getState().currentSessionId)),
    onConversationSwitch(cancelDictation),
    // A deleted chat can be opened from the list of agents while the history still offers to take it back.
    onConversationSwitch(() => takeBackSession(aiStore.getState().currentSessionId)),
    // A chat about a closed project would go on without its files.
    onProjectSwitch((project) => project === null && aiStore.getState().chatMessages.length > 0 && newChat()),
    aiStore.subscribe((now, before) => {
      const isSameChat = now.conversationEpoch === before.conversationEpoch
      if (isSameChat && now.chatMessages !== before.chatMessages) endEditing(now.chatMessages.length === 0)
    }),
    composerStore.subscribe((now, before) => now.text && now.text !== before.text && expectTurn()),
    bridge.ai.onAgentStream(({ credits }) => credits && void refreshProfile()),
    bridge.ai.onToolProgress(({ status, message }) =>
      turnStore.setState({ progress: status === 'done' ? undefined : message }),
    ),
    bridge.ai.onPlanUpdate(({ sessionId, ...plan }) => {
      if (sessionId === aiStore.getState().currentSessionId) notePlan(plan)
    }),
  )
}
