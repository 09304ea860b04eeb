import './conflicts.css'
import type { RepoView } from '@larkspan/core/git/repository.ts'
import { TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { Note } from '../../../base/kit/Note.tsx'
import { PathLabel } from '../../../base/kit/PathLabel.tsx'
import { GitSection } from '../GitSection.tsx'
import { ConflictResolver } from './ConflictResolver.tsx'

export function GitConflicts({ repo }: { repo: RepoView }) {
  const t = useText()
  const [openPath, setOpenPath] = useState<string>()
  const files = repo.status.entries.filter(({ unmerged }) => unmerged)
  // Or the file would be open already when the next step of a rebase meets it again.
  if (openPath && !files.some(({ path }) => path === openPath)) setOpenPath(undefined)
  if (files.length === 0) return null
  return (
    <GitSection
      className="git-conflicts"
      icon={<TriangleAlert className="ui-tone--warning" />}
      title={t('git.conflict.title')}
      count={t('git.conflict.fileCount', { n: files.length })}
    >
      <div>
        {files.map(({ path, index, worktree }) => {
          const isOpen = path === openPath
          return (
            <div key={path}>
              <div className="git-conflicts__file">
                <PathLabel path={path} />
                <LinkButton
                  isQuiet={isOpen}
                  aria-expanded={isOpen}
                  onClick={() => setOpenPath(isOpen ? undefined : path)}
                >
                  {t(isOpen ? 'git.conflict.collapse' : 'git.conflict.resolve')}
                </LinkButton>
              </div>
              {isOpen && (
                <div className="conflict-resolver ui-stack">
                  {(index === 'D' || worktree === 'D') && (
                    <Note tone="warning">{t('git.conflict.deletedOnOneSide')}</Note>
                  )}
                  <ConflictResolver repo={repo} relPath={path} />
                </div>
              )}
            </div>
          )
        })}
      </div>
    </GitSection>
  )
}
