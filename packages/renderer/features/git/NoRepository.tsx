/** The panel where there is no repository to show: why not, and the first step towards one. */
import { ChevronRight, Download, GitBranch } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { FirstStep } from '../../base/kit/FirstStep.tsx'
import { Note } from '../../base/kit/Note.tsx'
import { PanelNote } from '../../base/kit/PanelNote.tsx'
import { Row } from '../../base/kit/Row.tsx'
import { uiStore } from '../../base/state/uiStore.ts'
import { openProjectFromDialog } from '../explorer/openProject.ts'
import { initRepo } from './changes/changeActions.ts'
import { GitCheckpoints } from './checkpoints/GitCheckpoints.tsx'
import { gitStore } from './gitStore.ts'
import { redetect } from './refresh.ts'
import { GitReview } from './review/GitReview.tsx'

export function NoRepository() {
  const t = useText()
  const hasProject = gitStore((state) => state.queryDir !== '')
  const failure = gitStore((state) => state.failure)
  const busy = gitStore((state) => state.busy)

  if (!hasProject) {
    return (
      <FirstStep
        icon={<GitBranch />}
        title={t('git.panel.noProject.title')}
        tip={t('git.panel.noProject.desc')}
      >
        <Button variant="primary" size="lg" onClick={openProjectFromDialog}>
          {t('git.panel.noProject.open')}
        </Button>
        <Row
          icon={<Download />}
          trailing={<ChevronRight />}
          onClick={() => uiStore.getState().setCloneProjectOpen(true)}
        >
          {t('git.panel.noProject.clone')}
        </Row>
      </FirstStep>
    )
  }
  if (!failure) return <PanelNote>{t('git.panel.checking')}</PanelNote>
  if (failure.reason === 'git-unavailable') {
    return (
      <FirstStep icon={<GitBranch />} title={t('git.panel.noGit.title')} tip={t('git.panel.noGit.help')}>
        <p className="ui-notice">{failure.detail}</p>
        <Button variant="primary" size="lg" onClick={redetect}>
          {t('git.panel.noGit.retry')}
        </Button>
      </FirstStep>
    )
  }
  // Checkpoints and the review need no repository of the project's own.
  return (
    <div className="side-view__scroll">
      {failure.reason === 'not-a-repo' ? (
        <FirstStep
          icon={<GitBranch />}
          title={t('git.panel.notRepo.title')}
          tip={t('git.panel.notRepo.desc')}
        >
          <Button variant="primary" size="lg" disabled={busy} onClick={initRepo}>
            {t('git.panel.notRepo.init')}
          </Button>
        </FirstStep>
      ) : (
        <div className="git-section">
          <Note tone="error">{failure.detail}</Note>
        </div>
      )}
      <GitReview />
      <GitCheckpoints />
    </div>
  )
}
