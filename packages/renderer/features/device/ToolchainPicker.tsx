/** The status bar's item that names the project's toolchain and switches it. */
import { CAPABILITY_IDS } from '@larkspan/core/types/plugin.ts'
import { Check, Wrench } from 'lucide-react'
import { type MouseEvent, useState } from 'react'
import { t, useText } from '../../base/i18n/text.ts'
import { Menu } from '../../base/kit/Menu.tsx'
import { StatusItem } from '../../base/kit/StatusItem.tsx'
import { showToast } from '../../base/kit/showToast.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { editorStore } from '../editor/editorStore.ts'
import { listToolchainCandidates, type ToolchainName, toolchainStore } from '../toolchain/toolchainStore.ts'
import { devicePanelStore } from './devicePanelStore.ts'
import { deviceSelectionStore } from './deviceSelectionStore.ts'

export function ToolchainPicker() {
  const t = useText()
  const projectPath = editorStore((state) => state.project?.path)
  const { info, needsToolchain, loading } = toolchainStore()
  const [menu, setMenu] = useState<{ at: DOMRect; candidates: ToolchainName[] } | null>(null)
  if (!projectPath || !needsToolchain) return null

  async function open(click: MouseEvent) {
    const at = click.currentTarget.getBoundingClientRect()
    const candidates = await listToolchainCandidates(CAPABILITY_IDS)
    if (candidates.length > 0) setMenu({ at, candidates })
    else await toolchainStore.getState().requestManualSelect(projectPath)
  }

  const name = info?.name ?? ''
  return (
    <>
      <StatusItem
        icon={<Wrench />}
        isName
        tone={loading ? undefined : info ? 'accent' : 'warning'}
        title={t(info ? 'toolchain.currentHint' : 'toolchain.unsetHint', { name })}
        onClick={open}
      >
        {loading ? t('toolchain.loading') : t(info ? 'toolchain.named' : 'toolchain.unset', { name })}
      </StatusItem>
      {menu && (
        <Menu
          at={menu.at}
          opensUpward
          heading={t('toolchain.ofProject')}
          groups={[
            menu.candidates.map(({ pluginId, name }) => ({
              label: name,
              icon: <Check visibility={pluginId === info?.pluginId ? 'visible' : 'hidden'} />,
              run: () => switchToolchain(projectPath, pluginId),
            })),
          ]}
          onClose={() => setMenu(null)}
        />
      )}
    </>
  )
}

async function switchToolchain(projectPath: string, pluginId: string): Promise<void> {
  const { info, switchTo } = toolchainStore.getState()
  const { ok, error } = await switchTo(projectPath, pluginId)
  if (!ok) return showToast(t('toolchain.switchFailed', { msg: error || t('terminal.unknownError') }))
  if (pluginId === info?.pluginId) return
  deviceSelectionStore.getState().clearDeviceSelection()
  // The panel that is open keeps its device tab, whichever plugin's it is.
  const [, openPanel] = uiStore.getState().leftPanelTab.split('plugin:')
  await devicePanelStore.getState().refresh(openPanel)
}
