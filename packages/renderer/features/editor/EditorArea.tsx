/** The editor's sheet: the tabs and, below them, the active file as text, picture or preview. */
import { lazy, Suspense } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { CodeEditor } from './CodeEditor.tsx'
import { EditorHeader } from './EditorHeader.tsx'
import './editor.css'
import { activeViewOf, editorStore } from './editorStore.ts'
import { PicturePreview } from './PicturePreview.tsx'
import { StaleFileBanner } from './StaleFileBanner.tsx'

const MarkdownFilePreview = lazy(() => import('./MarkdownFilePreview.tsx'))

export function EditorArea() {
  const fileId = editorStore((state) => state.activeFileId)
  const view = editorStore(activeViewOf)
  return (
    <section className="panel">
      <EditorHeader />
      <StaleFileBanner />
      <div className="editor-content">
        {fileId === null ? <NoFile /> : <CodeEditor hidden={view !== 'text'} />}
        {fileId !== null && view === 'picture' && <PicturePreview key={fileId} fileId={fileId} />}
        {fileId !== null && view === 'markdown' && (
          <Suspense>
            <MarkdownFilePreview key={fileId} fileId={fileId} />
          </Suspense>
        )}
      </div>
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
