/** The strip of tabs, with the preview's switch. */

import { Code, Eye, Lock, PanelLeftClose, X } from 'lucide-react'
import type { KeyboardEvent, MouseEvent } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useText } from '../../base/i18n/text.ts'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { inTrueOrder } from '../../base/kit/inTrueOrder.ts'
import { keepInView } from '../../base/kit/Tabs.tsx'
import { uiStore } from '../../base/state/uiStore.ts'
import { coverStore, type EditorCover, showCover } from './coverStore.ts'
import { activeViewOf, editorStore } from './editorStore.ts'
import { jumpTo } from './openPath.ts'
import { baseName } from './paths.ts'
import { closeFileSaveIfDirty } from './saveForClosing.ts'
import { isMarkdown, isSvg } from './tabs.ts'

export function EditorHeader({ covers, shownCover }: { covers: EditorCover[]; shownCover?: EditorCover }) {
  const t = useText()
  // Only the ids: a keystroke must not redraw the strip.
  const ids = editorStore(useShallow((state) => state.openFiles.map((tab) => tab.id)))
  return (
    <div className="editor-header">
      <div
        className="ui-tabs"
        role="tablist"
        aria-label={t('editor.tabs')}
        onWheel={(event) => event.currentTarget.scrollBy({ left: event.deltaY })}
      >
        {covers.map((cover) => (
          <CoverTab key={cover.id} {...cover} />
        ))}
        {ids.map((id) => (
          <EditorTab key={id} id={id} isCovered={shownCover !== undefined} />
        ))}
      </div>
      {!shownCover && <PreviewToggle />}
      <IconButton
        label={t('editor.collapse')}
        icon={<PanelLeftClose />}
        size="sm"
        onClick={uiStore.getState().toggleEditor}
      />
    </div>
  )
}

function CoverTab({ id, icon, title, hint, show = () => showCover(id) }: EditorCover) {
  const t = useText()
  const isShown = coverStore((state) => state.coverId === id)
  return (
    <button
      ref={isShown ? keepInView : undefined}
      type="button"
      className="editor-tab editor-tab--fixed"
      role="tab"
      aria-selected={isShown}
      title={t(hint)}
      onClick={show}
      onKeyDown={stepToNeighbour}
    >
      {icon}
      {t(title)}
    </button>
  )
}

function stepToNeighbour({ key, currentTarget }: KeyboardEvent): void {
  if (key === 'ArrowLeft') (currentTarget.previousElementSibling as HTMLElement | null)?.focus()
  if (key === 'ArrowRight') (currentTarget.nextElementSibling as HTMLElement | null)?.focus()
}

function EditorTab({ id, isCovered }: { id: string; isCovered: boolean }) {
  const t = useText()
  const isActive = editorStore((state) => state.activeFileId === id && !isCovered)
  const isDirty = editorStore((state) => state.openFiles.some((tab) => tab.id === id && tab.dirty))
  const isReadOnly = editorStore((state) => state.openFiles.some((tab) => tab.id === id && tab.readOnly))
  const { setActiveFile } = editorStore.getState()

  function show() {
    setActiveFile(id)
    jumpTo()
  }

  /** A control inside a tab is lost to screen readers, so the × is a place on it, and the key for it is Delete. */
  function answerClick({ target }: MouseEvent) {
    if ((target as Element).closest('.editor-tab__close')) void closeFileSaveIfDirty(id)
    else show()
  }

  function answerKey(event: KeyboardEvent) {
    const { key } = event
    if (key === 'Enter' || key === ' ') requestAnimationFrame(show) // Later, or the key lands in the text.
    stepToNeighbour(event)
    if (key === 'Delete') void closeFileSaveIfDirty(id)
  }

  return (
    <div
      ref={isActive ? keepInView : undefined}
      className="editor-tab"
      role="tab"
      aria-selected={isActive}
      tabIndex={isActive ? 0 : -1}
      aria-keyshortcuts="Delete"
      title={id}
      onClick={answerClick}
      onKeyDown={answerKey}
    >
      {isReadOnly && <Lock aria-label={t('editor.readOnly')} />}
      <span className="row__name">{inTrueOrder(baseName(id))}</span>
      {isDirty && <span className="editor-tab__dot"> •</span>}
      <span className="editor-tab__close" title={t('editor.closeTab')} aria-hidden="true" data-moves-up>
        <X />
      </span>
    </div>
  )
}

function PreviewToggle() {
  const t = useText()
  const id = editorStore((state) => state.activeFileId)
  const isOn = editorStore((state) => activeViewOf(state) !== 'text')
  if (id === null || !(isSvg(id) || isMarkdown(id))) return null
  const offer = isSvg(id) ? 'editor.previewPicture' : 'editor.previewMarkdown'
  return (
    <IconButton
      label={t(isOn ? 'editor.showSource' : offer)}
      icon={isOn ? <Code /> : <Eye />}
      size="sm"
      aria-pressed={isOn}
      onClick={() => editorStore.getState().setPreview(id, !isOn)}
    />
  )
}
