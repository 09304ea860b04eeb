import { ExternalLink, FilePlus, FolderPlus, Pencil, Trash2 } from 'lucide-react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { Menu } from '../../base/kit/Menu.tsx'
import { slashParent, type TreeNode } from './buildFileTree.ts'
import { explorerStore } from './explorerStore.ts'
import { deleteEntry } from './fileActions.ts'

export interface FileMenuTarget {
  node: TreeNode
  at: { x: number; y: number }
}

/** The context menu of a row of the file tree. */
export function FileMenu({ node, at, onClose }: FileMenuTarget & { onClose(): void }) {
  const t = useText()
  const { askForName } = explorerStore.getState()
  const inFolder = node.children ? node.relPath : slashParent(node.relPath)
  const create = (kind: 'file' | 'folder') => () => askForName({ kind, inFolder })
  const rename = () => askForName({ kind: 'rename', node })
  const remove = () => deleteEntry(node)
  const reveal = () => bridge.project.revealInFolder(node.fullPath).catch(ignoreFailure)

  const groups = [
    [
      { label: t('explorer.newFile'), icon: <FilePlus />, run: create('file') },
      { label: t('explorer.newFolder'), icon: <FolderPlus />, run: create('folder') },
    ],
    [
      { label: t('explorer.rename'), icon: <Pencil />, shortcut: 'F2', run: rename },
      { label: t('explorer.delete'), icon: <Trash2 />, shortcut: 'Del', danger: true, run: remove },
    ],
    [{ label: t('explorer.reveal'), icon: <ExternalLink />, run: reveal }],
  ]
  return <Menu at={at} groups={groups} ariaLabel={node.name} onClose={onClose} />
}
