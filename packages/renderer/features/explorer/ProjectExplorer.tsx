/** The open project in the Files panel: its name and buttons, what it holds, and the tree. */
import './ProjectExplorer.css'
import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import { FilePlus, FolderPlus, X } from 'lucide-react'
import { useMemo } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { buildFileTree } from './buildFileTree.ts'
import { closeProject } from './closeProject.ts'
import { explorerStore } from './explorerStore.ts'
import { FileTree } from './FileTree.tsx'
import { NamePrompt } from './NamePrompt.tsx'

export function ProjectExplorer({ project }: { project: ProjectInfo }) {
  const t = useText()
  const question = explorerStore((state) => state.question)
  const { askForName } = explorerStore.getState()
  const { roots, fileCount, folderCount } = useMemo(
    () => buildFileTree(project.path, project.files),
    [project],
  )
  return (
    <>
      <div className="explorer__project">
        <span className="row__name" title={project.path}>
          {project.name}
        </span>
        <IconButton size="sm" label={t('explorer.closeProject')} icon={<X />} onClick={closeProject} />
        <IconButton
          size="sm"
          label={t('explorer.newFile')}
          title={t('explorer.newFileTip')}
          icon={<FilePlus />}
          onClick={() => askForName({ kind: 'file', inFolder: '' })}
        />
        <IconButton
          size="sm"
          label={t('explorer.newFolder')}
          icon={<FolderPlus />}
          onClick={() => askForName({ kind: 'folder', inFolder: '' })}
        />
      </div>
      <div className="explorer__count">
        {t('explorer.fileCount', { n: fileCount })}
        {folderCount > 0 && ` · ${t('explorer.folderCount', { n: folderCount })}`}
      </div>
      <FileTree roots={roots} ariaLabel={project.name} />
      {question && <NamePrompt question={question} onClose={() => askForName(null)} />}
    </>
  )
}
