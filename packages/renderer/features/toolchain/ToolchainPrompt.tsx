/** The dialog that asks about a project's toolchain: enable its plugin, confirm the guess, or choose one. */
import { type ReactNode, useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { Dialog } from '../../base/kit/Dialog.tsx'
import { uiStore } from '../../base/state/uiStore.ts'
import { ProgramsStarted } from '../plugins/ProgramsStarted.tsx'
import { type ToolchainQuestion, toolchainStore } from './toolchainStore.ts'
import './toolchain.css'

export function ToolchainPrompt() {
  const prompt = toolchainStore((state) => state.prompt)
  return prompt && <Question key={prompt.projectPath} prompt={prompt} />
}

function Question({ prompt: { enable, matched, candidates } }: { prompt: ToolchainQuestion }) {
  const t = useText()
  const [isChoosing, setChoosing] = useState(false)
  const [busyId, setBusyId] = useState<string | null>(null)
  const { dismissPrompt, enablePlugin, resolvePrompt } = toolchainStore.getState()

  async function whileBusy(action: (pluginId: string) => Promise<void>, pluginId: string) {
    setBusyId(pluginId)
    await action(pluginId)
    setBusyId(null)
  }

  async function showPlugins() {
    await dismissPrompt()
    uiStore.getState().openSettings('plugins')
  }

  const dialog = (title: string, body: ReactNode, footer: ReactNode) => (
    <Dialog
      // Each question takes the keyboard anew: the button that had it may be gone or disabled.
      key={title}
      open
      isUnasked
      width={480}
      closeOnBackdrop={false}
      onClose={dismissPrompt}
      title={title}
      footer={footer}
    >
      {body}
    </Dialog>
  )

  if (enable) {
    return dialog(
      t('toolchainPrompt.enableTitle'),
      <>
        {t('toolchainPrompt.enableBefore')} <b>{enable.name}</b> {t('toolchainPrompt.enableAfter')}
        <ProgramsStarted pluginId={enable.pluginId} />
      </>,
      <>
        <Button onClick={dismissPrompt}>{t('toolchainPrompt.notNow')}</Button>
        <Button
          variant="primary"
          data-autofocus
          disabled={!!busyId}
          onClick={() => whileBusy(enablePlugin, enable.pluginId)}
        >
          {t('toolchainPrompt.enable')}
        </Button>
      </>,
    )
  }
  if (matched && !isChoosing) {
    return dialog(
      t('toolchainPrompt.matchedTitle'),
      <>
        {t('toolchainPrompt.matchedBefore')} <b>{matched.name}</b> {t('toolchainPrompt.matchedAfter')}
      </>,
      <>
        <Button onClick={() => setChoosing(true)}>{t('toolchainPrompt.switch')}</Button>
        <Button variant="primary" data-autofocus onClick={dismissPrompt}>
          {t('toolchainPrompt.gotIt')}
        </Button>
      </>,
    )
  }
  return dialog(
    t('toolchainPrompt.selectTitle'),
    <div className="toolchain-choices">
      {t(candidates.length > 0 ? 'toolchainPrompt.choose' : 'toolchainPrompt.noCandidates')}
      {candidates.map(({ pluginId, name }, index) => (
        <Button
          key={pluginId}
          size="lg"
          data-autofocus={index === 0 || undefined}
          disabled={!!busyId}
          onClick={() => whileBusy(resolvePrompt, pluginId)}
        >
          {name}
          <small>{busyId === pluginId ? '…' : t('toolchainPrompt.use')}</small>
        </Button>
      ))}
    </div>,
    <>
      <Button onClick={dismissPrompt}>{t('dialog.cancel')}</Button>
      {candidates.length === 0 && (
        <Button variant="primary" data-autofocus onClick={showPlugins}>
          {t('palette.openSettings')}
        </Button>
      )}
    </>,
  )
}
