import './StartScreen.css'
import type { RecentProject } from '@larkspan/core/types/project.ts'
import { ChevronRight, Clock, Folder, FolderOpen, GitBranch, Plus } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { FirstStep } from '../../base/kit/FirstStep.tsx'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { Row } from '../../base/kit/Row.tsx'
import { Spinner } from '../../base/kit/Spinner.tsx'
import { uiStore } from '../../base/state/uiStore.ts'
import { openProjectFromDialog, openRecentProject } from './openProject.ts'

const RECENT_SHOWN = 5

export function StartScreen() {
  const t = useText()
  const { setNewProjectOpen, setCloneProjectOpen } = uiStore.getState()
  return (
    <FirstStep icon={<FolderOpen />} title={t('files.empty.title')} tip={t('files.empty.desc')}>
      <Button variant="primary" size="lg" icon={<Plus />} onClick={() => setNewProjectOpen(true)}>
        {t('file.newProject')}
      </Button>
      <Row icon={<FolderOpen />} trailing={<ChevronRight />} onClick={openProjectFromDialog}>
        {t('file.openProject')}
      </Row>
      <Row icon={<GitBranch />} trailing={<ChevronRight />} onClick={() => setCloneProjectOpen(true)}>
        {t('file.cloneProject')}
      </Row>
      <RecentProjects />
    </FirstStep>
  )
}

function RecentProjects() {
  const t = useText()
  const [recent, setRecent] = useState<RecentProject[]>([])
  const load = useCallback(() => void bridge.project.getRecent().then(setRecent, ignoreFailure), [])
  const [opening, setOpening] = useState<string>()
  useEffect(load, [load])
  if (recent.length === 0) return null

  async function open(path: string) {
    if (opening) return
    setOpening(path)
    await openRecentProject(path)
    setOpening(undefined)
    load()
  }

  return (
    <>
      <h3 className="start-screen__heading">
        <Clock />
        {t('files.empty.recent')}
      </h3>
      {recent.slice(0, RECENT_SHOWN).map(({ name, path }) => (
        <Row
          key={path}
          icon={path === opening ? <Spinner size="sm" /> : <Folder />}
          title={path}
          aria-busy={path === opening}
          onClick={() => open(path)}
        >
          {name}
        </Row>
      ))}
    </>
  )
}
