/** The editor's sheet: the tabs and, below them, the active file as text, picture or preview. */
import { type ReactNode, useEffect } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { lazyView } from '../../base/kit/lazyView.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { CodeEditor, type CodeEditorProps } from './CodeEditor.tsx'
import { coverStore, type EditorCover } from './coverStore.ts'
import { EditorHeader } from './EditorHeader.tsx'
import './editor.css'
import { activeViewOf, editorStore } from './editorStore.ts'
import { PicturePreview } from './PicturePreview.tsx'
import { StaleFileBanner } from './StaleFileBanner.tsx'

const MarkdownFilePreview = lazyView(() => import('./MarkdownFilePreview.tsx'), 'MarkdownFilePreview')

interface EditorAreaProps extends Pick<CodeEditorProps, 'loadEditor'> {
  covers: EditorCover[]
  /** The line below the text. */
  foot: ReactNode
}

export function EditorArea({ covers, loadEditor, foot }: EditorAreaProps) {
  const projectType = editorStore((state) => state.project?.projectType)
  const coverId = coverStore((state) => state.coverId)
  const offered = covers.filter((cover) => cover.projectType === projectType)
  const cover = offered.find(({ id }) => id === coverId)
  const minWidth = cover?.minWidth ?? 0
  useEffect(() => uiStore.getState().setEditorMinWidth(minWidth), [minWidth])

  const fileId = editorStore((state) => state.activeFileId)
  const view = editorStore((state) => (cover ? 'covered' : activeViewOf(state)))
  return (
    <section className="panel">
      <EditorHeader covers={offered} shownCover={cover} />
      <StaleFileBanner />
      <div className="editor-content">
        {fileId === null ? (
          !cover && <NoFile />
        ) : (
          <CodeEditor hidden={view !== 'text'} loadEditor={loadEditor} />
        )}
        {cover && (
          <div key={cover.id} className="editor-project-view">
            {cover.view}
          </div>
        )}
        {fileId !== null && view === 'picture' && <PicturePreview key={fileId} fileId={fileId} />}
        {fileId !== null && view === 'markdown' && <MarkdownFilePreview key={fileId} fileId={fileId} />}
      </div>
      {foot}
    </section>
  )
}

function NoFile() {
  const t = useText()
  return (
    <div className="editor-cover">
      <img src="/logo.svg" width={48} height={48} alt="" />
      <span className="editor-cover__title">{t('app.title')}</span>
      {t('app.subtitle')}
    </div>
  )
}
