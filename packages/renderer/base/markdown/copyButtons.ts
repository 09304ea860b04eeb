/** The copy buttons of code blocks and diagrams. They are plain HTML, so one listener on the document serves all. */
import { t } from '../i18n/text.ts'

const SHOW_COPIED_MS = 1500

export async function answerCopyClick({ target }: Event): Promise<void> {
  const button = target instanceof Element && target.closest<HTMLElement>('.copy-btn, .ai-mermaid-copy')
  if (!button) return
  const diagram = button.dataset.mermaidSrcEncoded
  const code = button.closest('.code-block')?.querySelector('pre code')?.textContent ?? ''
  try {
    await navigator.clipboard.writeText(diagram ? decodeURIComponent(diagram) : code)
  } catch {
    return // The label stays, which says that nothing was copied.
  }
  button.textContent = t('ai.markdown.copied')
  setTimeout(() => {
    button.textContent = t(diagram ? 'ai.mermaid.copy' : 'ai.markdown.copy')
  }, SHOW_COPIED_MS)
}
