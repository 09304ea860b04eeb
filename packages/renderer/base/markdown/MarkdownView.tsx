/** Shows a Markdown text with its code and diagrams. It brings the highlighter along: load it lazily. */
import { memo } from 'react'
import { useUiLanguage } from '../i18n/text.ts'
import { answerCopyClick } from './copyButtons.ts'
import './highlight.css'
import './markdown.css'
import { markdownToHtml } from './markdownToHtml.ts'
import { useDiagramBlocks } from './useDiagramBlocks.ts'

document.addEventListener('click', answerCopyClick)

export const MarkdownView = memo(function MarkdownView({ text, light }: { text: string; light?: boolean }) {
  const language = useUiLanguage()
  const drawDiagrams = useDiagramBlocks(true)
  if (text === '') return null
  return (
    <div
      // The buttons' labels are part of the HTML, so another language makes it anew.
      key={language}
      ref={drawDiagrams}
      className="ai-message-content"
      // biome-ignore lint/security/noDangerouslySetInnerHtml: the converter escapes all of its input
      dangerouslySetInnerHTML={{ __html: markdownToHtml(text, light) }}
    />
  )
})
