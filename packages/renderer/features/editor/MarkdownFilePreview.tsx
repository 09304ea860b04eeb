/** An open Markdown file as it reads, unsaved edits included. */
import { useText } from '../../base/i18n/text.ts'
import { MarkdownView } from '../../base/markdown/MarkdownView.tsx'
import { editorStore } from './editorStore.ts'

export function MarkdownFilePreview({ fileId }: { fileId: string }) {
  const t = useText()
  const content = editorStore((state) => state.openFiles.find((tab) => tab.id === fileId)?.content)
  if (content === undefined) return null
  return (
    <div className="markdown-preview">
      {content.trim() === '' ? t('editor.emptyFile') : <MarkdownView text={content} />}
    </div>
  )
}
