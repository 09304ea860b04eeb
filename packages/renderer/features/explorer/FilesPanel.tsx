import { FolderOpen, Plus } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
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
      {project ? <ProjectExplorer key={project.path} project={project} /> : <StartScreen />}
    </>
  )
}
