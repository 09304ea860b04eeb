/** The card in which the user writes. Its frame shows a mode that is not the usual one. */
import './composer.css'
import { WandSparkles } from 'lucide-react'
import type { ReactNode } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { preferences } from '../../../base/state/preferences.ts'
import { LockedSettingsNote } from '../../modelAccess/LockedSettingsNote.tsx'
import { skillsStore } from '../../skills/skillsStore.ts'
import { ChatLine } from '../ChatLine.tsx'
import { turnStore } from '../turn/turnStore.ts'
import { ComposerControls } from './ComposerControls.tsx'
import { ComposerInput } from './ComposerInput.tsx'
import { bringBack, clearComposer, composerStore, removeSkillFromMessage } from './composerStore.ts'

/** The children stand at its foot. */
export function ChatComposer({ children }: { children?: ReactNode }) {
  const t = useText()
  const mode = preferences((state) => state.agentMode)
  const isEditing = composerStore((state) => state.editedMessageId !== undefined)
  const hasSetAside = composerStore((state) => state.setAside !== undefined)
  const isWaiting = turnStore((state) => Boolean(state.pendingTool ?? state.pendingQuestion))
  return (
    <>
      {isEditing && (
        <ChatLine actions={<LinkButton onClick={clearComposer}>{t('ai.rewind.cancel')}</LinkButton>}>
          {t('ai.msg.editResend')}
        </ChatLine>
      )}
      {hasSetAside && !isEditing && (
        <ChatLine actions={<LinkButton onClick={bringBack}>{t('ai.setAside.bringBack')}</LinkButton>}>
          {t('ai.setAside.kept')}
        </ChatLine>
      )}
      <LockedSettingsNote />
      <div className={`composer composer--${mode}`}>
        <ChosenSkills />
        <ComposerInput isWaiting={isWaiting} />
        <ComposerControls isWaiting={isWaiting} />
        {children}
      </div>
    </>
  )
}

function ChosenSkills() {
  const t = useText()
  const ids = composerStore((state) => state.skillIds)
  const skills = skillsStore((state) => state.skills)
  const chosen = ids.flatMap((id) => skills.find((skill) => skill.id === id) ?? [])
  if (chosen.length === 0) return null
  return (
    <div className="composer__skills">
      {chosen.map(({ id, name }) => (
        <span key={id} className="chat-chip">
          <WandSparkles />
          <span>{name}</span>
          <button
            type="button"
            title={t('ai.skill.remove')}
            aria-label={t('ai.skill.remove')}
            onClick={() => removeSkillFromMessage(id)}
          >
            ×
          </button>
        </span>
      ))}
    </div>
  )
}
