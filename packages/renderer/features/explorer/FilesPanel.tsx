import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import { FolderOpen, FolderX, Plus } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { EmptyPanel } from '../../base/kit/EmptyPanel.tsx'
import { PanelHeader } from '../../base/kit/PanelHeader.tsx'
import { uiStore } from '../../base/state/uiStore.ts'
import { editorStore } from '../editor/editorStore.ts'
import { openProjectFromDialog } from './openProject.ts'
import { ProjectExplorer } from './ProjectExplorer.tsx'
import { StartScreen } from './StartScreen.tsx'

/** The open project's files, or the ways to get a project. */
export function FilesPanel() {
  const t = useText()
  const project = editorStore((state) => state.project)
  const isGone = editorStore((state) => state.isProjectGone)
  const newProject = () => uiStore.getState().setNewProjectOpen(true)
  return (
    <>
      <PanelHeader
        title={t('sidebar.files')}
        actions={[
          { icon: <FolderOpen />, tooltip: t('file.open'), onClick: openProjectFromDialog },
          { icon: <Plus />, tooltip: t('file.newProject'), onClick: newProject },
        ]}
      />
      {!project && <StartScreen />}
      {project && !isGone && <ProjectExplorer key={project.path} project={project} />}
      {project && isGone && <MissingProject project={project} />}
    </>
  )
}

/** It may have been renamed by another program, and is then opened under its new name. */
function MissingProject({ project }: { project: ProjectInfo }) {
  const t = useText()
  const openProject = (
    <Button variant="primary" size="sm" onClick={openProjectFromDialog}>
      {t('file.openProject')}
    </Button>
  )
  return (
    <EmptyPanel
      icon={<FolderX />}
      title={t('explorer.projectGone', { name: project.name })}
      desc={project.path}
      action={openProject}
    />
  )
}
