import { type GitStatusEntry, isStaged } from '@larkspan/core/git/status.ts'
import { Sparkles } from 'lucide-react'
import { useRef } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { joinClasses } from '../../../base/kit/joinClasses.ts'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { Note } from '../../../base/kit/Note.tsx'
import { Spinner } from '../../../base/kit/Spinner.tsx'
import { gitStore } from '../gitStore.ts'
import { commit, generateCommitMessage, stopCommit } from './changeActions.ts'

export function GitCommitBox({ entries }: { entries: GitStatusEntry[] }) {
  const t = useText()
  const field = useRef<HTMLTextAreaElement>(null)
  const message = gitStore((state) => state.commitMessage)
  const busy = gitStore((state) => state.busy)
  const isHeldUp = gitStore((state) => state.isCommitHeldUp)
  const genBusy = gitStore((state) => state.genBusy)
  const hasRemote = gitStore((state) => state.remote?.hasRemote)
  const staged = entries.filter(isStaged).length

  /** The button rests now; whoever pressed it from the keyboard finds the next message's field. */
  function goOn() {
    if (document.activeElement === document.body) field.current?.focus()
  }

  return (
    <div className={joinClasses('git-section git-commit ui-stack', staged > 0 && 'ui-pinned')}>
      <textarea
        ref={field}
        className="ui-input"
        rows={3}
        spellCheck={false}
        aria-label={t('git.commit.placeholder')}
        placeholder={t(staged ? 'git.commit.placeholder' : 'git.commit.placeholderEmpty')}
        value={message}
        onChange={(event) => gitStore.setState({ commitMessage: event.target.value })}
      />
      <div className="git-commit__buttons">
        <Button
          size="sm"
          icon={<Sparkles />}
          title={t('git.commit.generateTip')}
          disabled={genBusy || busy || !staged}
          onClick={generateCommitMessage}
        >
          {t(genBusy ? 'git.commit.generating' : 'git.commit.generate')}
        </Button>
        {isHeldUp ? (
          <div className="ui-note git-commit__held">
            <Spinner size="sm" />
            {t('git.remote.processing')}
            <LinkButton onClick={stopCommit}>{t('git.remote.stop')}</LinkButton>
          </div>
        ) : (
          <Note>{staged ? t('git.commit.stagedCount', { n: staged }) : t('git.commit.nothingStaged')}</Note>
        )}
        <Button
          variant="primary"
          size="sm"
          className="ui-end"
          title={t('git.commit.buttonTip')}
          disabled={busy || !staged || message.trim() === ''}
          onClick={() => commit().then(goOn)}
        >
          {t('git.commit.button')}
        </Button>
      </div>
      {staged > 0 && hasRemote && <Note>{t('git.commit.localOnlyHint')}</Note>}
    </div>
  )
}
