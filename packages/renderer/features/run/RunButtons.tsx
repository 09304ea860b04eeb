/** The toolbar's Run, and the arrow beside it that shows what it would run. */
import './run.css'
import { ChevronDown, Play } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { Backdrop } from '../../base/kit/Backdrop.tsx'
import { Button } from '../../base/kit/Button.tsx'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { useModalFocusTrap } from '../../base/kit/useModalFocusTrap.ts'
import { preferences } from '../../base/state/preferences.ts'
import { editorStore } from '../editor/editorStore.ts'
import { toolchainStore } from '../toolchain/toolchainStore.ts'
import { detectRunCommand, runProjectCommand, runStore } from './runProject.ts'

/**
 * Keyed by path: another project mounts the buttons anew, which closes the popover and runs the
 * detection again.
 */
export function RunButtons() {
  const path = editorStore((state) => state.project?.path)
  const needsToolchain = toolchainStore((state) => state.needsToolchain)
  return path && !needsToolchain ? <ShownButtons key={path} /> : null
}

function ShownButtons() {
  const t = useText()
  // `detected` may be empty, and the arrow is marked as missing only when a command was found
  // whose `available` is exactly false.
  const { isBusy, detected } = runStore()
  const [isOpen, setIsOpen] = useState(false)
  // Another interpreter can change the command, so it is detected again when that part of the
  // preferences is replaced; other preferences are passed over. The value `subscribe` returns
  // becomes the effect's cleanup.
  useEffect(() => {
    refresh()
    return preferences.subscribe((now, before) => now.interpreters !== before.interpreters && refresh())
  }, [])

  // Detects again on each opening, as the project's files may have changed since. The popover does
  // not wait: it shows the last result and follows the store.
  function open() {
    setIsOpen(true)
    refresh()
  }

  return (
    <div className="run-buttons">
      <Button
        variant="primary"
        icon={<Play />}
        title={t('run.title')}
        aria-label={t('run.title')}
        disabled={isBusy}
        onClick={runProjectCommand}
      >
        {t('run.label')}
      </Button>
      <IconButton
        label={t('run.commandHint')}
        title={detected?.command ?? t('run.noCommand')}
        icon={<ChevronDown />}
        className={detected?.available === false ? 'is-missing' : undefined}
        aria-expanded={isOpen}
        onClick={open}
      />
      {isOpen && <CommandPopover onClose={() => setIsOpen(false)} />}
    </div>
  )
}

/**
 * Reads the store itself, so a detection that ends while it is open updates the text. Without a
 * command it explains how to set one by hand; with one whose tool is lacking it adds the hint that
 * came with the result.
 */
function CommandPopover({ onClose }: { onClose(): void }) {
  const t = useText()
  const frame = useRef<HTMLDivElement>(null)
  const detected = runStore((state) => state.detected)
  // The dialog holds nothing that takes focus by itself, hence the `tabIndex` of -1 on the frame
  // handed over here.
  useModalFocusTrap(true, onClose, frame)
  return (
    <>
      <Backdrop onPress={onClose} />
      <div ref={frame} className="run-popover" role="dialog" aria-label={t('run.commandHint')} tabIndex={-1}>
        <small>{t('run.commandHint')}</small>
        {detected ? <code>{detected.command}</code> : t('run.noCommand')}
        {detected?.missingHint && <small className="is-missing">{detected.missingHint}</small>}
        {!detected && <small>{t('run.manualHint')}</small>}
      </div>
    </>
  )
}

/**
 * Deals with failure only and drops the resolved value. After a failure `detected` becomes null
 * unless `ignoreFailure` returns something, so a command found earlier is not left standing as if
 * it still held.
 */
function refresh(): void {
  detectRunCommand().catch((error) => runStore.setState({ detected: ignoreFailure(error) ?? null }))
}
