/** The editor of a project's circuit, over the whole window. */
import './circuitEditor.css'
import { Check, Grid3x3, Maximize, Redo2, Undo2, X, ZoomIn, ZoomOut } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { EmptyPanel } from '../../base/kit/EmptyPanel.tsx'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { useModalLayer } from '../../base/kit/modalStack.ts'
import { useModalFocusTrap } from '../../base/kit/useModalFocusTrap.ts'
import { WrapBanner } from '../../base/kit/WrapBanner.tsx'
import { answerKey } from './answerKey.ts'
import { CircuitMat } from './CircuitMat.tsx'
import { PartInspector } from './PartInspector.tsx'
import { PartPalette } from './PartPalette.tsx'
import { ZOOM_STEP } from './viewTransform.ts'
import { Workspace } from './Workspace.ts'

interface CircuitEditorProps {
  projectPath: string
  /** Called only when every edit is on disk. */
  onClose(): void
  /** The way out of a place that takes no edits. */
  onSaveAs(): void
}

export function CircuitEditor({ projectPath, onClose, onSaveAs }: CircuitEditorProps) {
  const t = useText()
  const [workspace] = useState(() => new Workspace(projectPath))
  const file = workspace.document
  const loads = file.store((state) => state.loads)
  const error = file.store((state) => state.error)
  const hasConflict = file.store((state) => state.hasConflict)
  const isUnsaved = file.store(({ doc, savedDoc }) => doc !== savedDoc)
  const frame = useRef<HTMLDivElement>(null)

  const close = () => void file.requestClose().then((isSaved) => isSaved && onClose())
  useModalFocusTrap(true, close, frame, { closeOnEscape: false })
  useModalLayer(true, (event, passDown) => {
    answerKey(event, workspace, close)
    passDown()
  })

  useEffect(() => {
    const leave = workspace.document.open()
    return () => {
      workspace.drag?.cancel()
      leave()
    }
  }, [workspace])

  function reload() {
    workspace.select()
    void file.reloadDiagram()
  }

  const choices = (
    <>
      <Button size="sm" onClick={reload}>
        {t('circuit.reload')}
      </Button>
      <Button size="sm" onClick={() => file.overwriteDiagram()}>
        {t('circuit.overwrite')}
      </Button>
    </>
  )
  const saveAs = (
    <Button size="sm" onClick={onSaveAs}>
      {t('menu.saveAs')}
    </Button>
  )
  return createPortal(
    <div
      ref={frame}
      className="circuit-editor"
      role="dialog"
      aria-modal="true"
      aria-label={t('circuit.title')}
      tabIndex={-1}
    >
      <Header workspace={workspace} onClose={close} />
      {hasConflict && (
        <WrapBanner tone="warning" actions={choices}>
          {t('circuit.conflict')}
        </WrapBanner>
      )}
      {error && (
        <WrapBanner tone="error" actions={isUnsaved && !hasConflict && saveAs}>
          {error}
        </WrapBanner>
      )}
      <div className="circuit-editor__body">
        <div className="panel circuit-editor__canvas" tabIndex={-1} data-autofocus>
          {loads > 0 ? (
            <CircuitMat key={loads} workspace={workspace} />
          ) : (
            <EmptyPanel desc={error || t('circuit.loading')} />
          )}
        </div>
        <SidePanel workspace={workspace} />
      </div>
    </div>,
    document.body,
  )
}

function Header({ workspace, onClose }: { workspace: Workspace; onClose(): void }) {
  const t = useText()
  const { store } = workspace.document
  const canUndo = store((state) => state.undoStack.length > 0)
  const canRedo = store((state) => state.redoStack.length > 0)
  const showsGrid = workspace.store((state) => state.showsGrid)
  const status = store(({ isSaving, hasConflict, doc, savedDoc, isOnDisk }) => {
    if (isSaving) return 'saving'
    if (hasConflict) return 'conflict'
    if (doc !== savedDoc) return 'unsaved'
    return isOnDisk ? 'saved' : undefined
  })
  return (
    <header className="circuit-editor__header">
      <h2>{t('circuit.title')}</h2>
      <IconButton label={t('circuit.undo')} icon={<Undo2 />} disabled={!canUndo} onClick={workspace.undo} />
      <IconButton label={t('circuit.redo')} icon={<Redo2 />} disabled={!canRedo} onClick={workspace.redo} />
      <IconButton
        label={t('circuit.grid')}
        icon={<Grid3x3 />}
        aria-pressed={showsGrid}
        onClick={workspace.toggleGrid}
      />
      <hr />
      <IconButton
        label={t('circuit.zoomOut')}
        icon={<ZoomOut />}
        onClick={() => workspace.zoom(1 / ZOOM_STEP)}
      />
      <IconButton label={t('circuit.zoomIn')} icon={<ZoomIn />} onClick={() => workspace.zoom(ZOOM_STEP)} />
      <IconButton label={t('circuit.fit')} icon={<Maximize />} onClick={workspace.fit} />
      <span className={`circuit-editor__status is-${status}`}>{status && t(`circuit.status.${status}`)}</span>
      <Button variant="primary" icon={<Check />} title={t('circuit.doneHint')} onClick={onClose}>
        {t('circuit.done')}
      </Button>
      <IconButton label={t('circuit.close')} icon={<X />} onClick={onClose} />
    </header>
  )
}

function SidePanel({ workspace }: { workspace: Workspace }) {
  const t = useText()
  const partCount = workspace.store((state) => state.diagram.parts.length)
  const wireCount = workspace.store((state) => state.diagram.connections.length)
  return (
    <aside className="panel circuit-editor__side">
      <section>
        <h3 className="ui-section-title">{t('circuit.palette')}</h3>
        <PartPalette workspace={workspace} />
      </section>
      <section>
        <h3 className="ui-section-title">{t('circuit.properties')}</h3>
        <PartInspector workspace={workspace} />
      </section>
      <section className="circuit-editor__counts">
        <h3 className="ui-section-title">{t('circuit.counts')}</h3>
        <p>
          <span>{t('circuit.partCount', { count: partCount })}</span>
          <span>{t('circuit.wireCount', { count: wireCount })}</span>
        </p>
      </section>
      <footer className="circuit-editor__hints">
        <p className="ui-note">{t('circuit.hint.drag')}</p>
        <p className="ui-note">{t('circuit.hint.keys')}</p>
        <p className="ui-note">{t('circuit.hint.wires')}</p>
        <p className="ui-note">{t('circuit.hint.view')}</p>
      </footer>
    </aside>
  )
}
