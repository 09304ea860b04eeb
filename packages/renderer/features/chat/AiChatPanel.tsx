/** The chat itself. The composer keeps its place in the tree whether or not there are messages, and so its caret. */
import './chat.css'
import { Paperclip } from 'lucide-react'
import { type DragEvent, useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { joinClasses } from '../../base/kit/joinClasses.ts'
import { lazyView } from '../../base/kit/lazyView.ts'
import { editorStore } from '../editor/editorStore.ts'
import { LazyProposalCard } from '../product/lazyProductViews.tsx'
import { aiStore } from './aiStore.ts'
import { UndoNotices } from './cards/UndoNotices.tsx'
import { addAttachmentFiles } from './composer/attachFiles.ts'
import { ChatComposer } from './composer/ChatComposer.tsx'
import { composerStore } from './composer/composerStore.ts'
import { Examples, Greeting, WorkspaceRow } from './start/EmptyChat.tsx'
import type { ExampleTab } from './start/examples.ts'
import { asksUser, turnStore } from './turn/turnStore.ts'

const loadConversation = () => import('./Conversation.tsx')
const Conversation = lazyView(loadConversation, 'Conversation')

export function AiChatPanel() {
  const t = useText()
  const isEmpty = aiStore((state) => state.chatMessages.length === 0)
  const epoch = aiStore((state) => state.conversationEpoch)
  // What the agent proposes can wait until it has asked for all that it needs, and the user has answered.
  const isOccupied = turnStore((state) => state.running !== undefined || asksUser(state))
  const [tab, setTab] = useState<ExampleTab>(
    editorStore.getState().project?.projectType === 'product' ? 'product' : 'code',
  )
  const [isDropping, setDropping] = useState(false)

  function chooseTab(chosen: ExampleTab) {
    setTab(chosen)
    composerStore.setState({ isForProduct: chosen === 'product' ? true : undefined })
  }

  function takeDrag(event: DragEvent) {
    if (!event.dataTransfer.types.includes('Files')) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'copy'
    setDropping(event.type === 'dragover')
    if (event.type === 'drop') addAttachmentFiles([...event.dataTransfer.files], 'drop')
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has the composer's two buttons
    <div
      className={joinClasses('chat', isEmpty && 'chat--empty')}
      // While the first message is typed, what will show it arrives.
      onFocus={() => loadConversation().catch(ignoreFailure)}
      onDragOver={takeDrag}
      onDrop={takeDrag}
      onDragLeave={({ currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget as Node | null)) setDropping(false)
      }}
      // In Firefox a drag that goes on into a frame leaves nothing; but while there is one, no mouse moves.
      onMouseMove={isDropping ? () => setDropping(false) : undefined}
    >
      {isEmpty ? <Greeting tab={tab} onTab={chooseTab} /> : <Conversation key={epoch} />}
      <div className="chat__column chat__composer">
        <UndoNotices />
        {!isOccupied && <LazyProposalCard />}
        <ChatComposer>{isEmpty && <WorkspaceRow />}</ChatComposer>
      </div>
      {isEmpty && <Examples tab={tab} />}
      {isDropping && (
        <div className="chat__drop">
          <Paperclip />
          <b>{t('ai.attach.drop')}</b>
          {t('ai.attach.dropHint')}
        </div>
      )}
    </div>
  )
}
