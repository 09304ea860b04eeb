/** Draws the Mermaid blocks that `markdownToHtml` leaves as text. The renderer is large and loads with the first one. */
import { type RefCallback, useCallback } from 'react'
import { t } from '../i18n/text.ts'
import { preferences } from '../state/preferences.ts'
import { escapeHtml } from './escapeHtml.ts'

let drawings = 0

/** A ref for a container whose diagrams are drawn as they appear, and again in each new theme. */
export function useDiagramBlocks(enabled: boolean): RefCallback<HTMLElement> {
  return useCallback(
    (container) => (enabled && container ? keepDiagramsDrawn(container) : undefined),
    [enabled],
  )
}

function keepDiagramsDrawn(container: HTMLElement): () => void {
  const draw = (selector: string) => {
    for (const block of container.querySelectorAll<HTMLElement>(selector)) void renderDiagramBlock(block)
  }
  const drawNew = () => draw('.ai-mermaid:not([data-mermaid-state])')
  drawNew()
  const changes = new MutationObserver(drawNew)
  changes.observe(container, { childList: true, subtree: true })
  const stopFollowingTheme = preferences.subscribe((now, before) => {
    if (now.theme !== before.theme) draw('.ai-mermaid[data-src]')
  })
  return () => {
    changes.disconnect()
    stopFollowingTheme()
  }
}

async function renderDiagramBlock(block: HTMLElement): Promise<void> {
  const source = block.dataset.src ? decodeURIComponent(block.dataset.src) : block.textContent.toWellFormed()
  if (source.trim() === '') {
    block.dataset.mermaidState = 'done'
    return
  }
  block.dataset.mermaidState = 'rendering'
  block.dataset.src = encodeURIComponent(source)
  const head =
    '<div class="ai-mermaid-head"><span class="ai-mermaid-label">mermaid</span>' +
    `<button type="button" class="ai-mermaid-copy" data-mermaid-src-encoded="${block.dataset.src}">` +
    `${t('ai.mermaid.copy')}</button></div>`
  try {
    const { svg } = await (await loadDiagramRenderer()).render(`mmd-${++drawings}`, source)
    block.innerHTML = `${head}<div class="ai-mermaid-body">${svg}</div>`
    const { style } = block.querySelector('svg')!
    style.setProperty('--full-width', style.maxWidth)
    // In a browser's tab the workbench would give way to the page. "#" would open a second one, which takes over.
    for (const link of block.querySelectorAll('a')) link.setAttribute('target', '_blank')
    for (const link of block.querySelectorAll('a[href^="#"]')) link.removeAttribute('href')
    block.dataset.mermaidState = 'done'
  } catch {
    block.innerHTML =
      `${head}<div class="ai-mermaid--error">${t('ai.mermaid.failed')}</div>` +
      `<div class="ai-mermaid--src">${escapeHtml(source)}</div>`
    block.dataset.mermaidState = 'error'
  }
}

async function loadDiagramRenderer() {
  const { default: mermaid } = await import('mermaid')
  mermaid.initialize({
    startOnLoad: false,
    securityLevel: 'strict',
    suppressErrorRendering: true,
    theme: preferences.getState().theme === 'dark' ? 'dark' : 'default',
  })
  return mermaid
}
