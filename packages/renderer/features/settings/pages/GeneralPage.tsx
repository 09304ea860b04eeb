import { useEffect, useState } from 'react'
import { bridge } from '../../../base/bridge.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { ignoreFailure } from '../../../base/kit/ignoreFailure.ts'
import { PathLabel } from '../../../base/kit/PathLabel.tsx'
import { SettingRow, SettingsSectionTitle } from '../../../base/kit/SettingRow.tsx'
import { preferences } from '../../../base/state/preferences.ts'
import { editDraft, useDraft, useDraftText } from '../settingsDraft.ts'
import { ChoiceRow } from './draftRows.tsx'
import { ProxyRows } from './ProxyRows.tsx'

export function GeneralPage() {
  const t = useDraftText()
  const { closeBehavior, workspacePath } = useDraft()
  const savedWorkspace = preferences((state) => state.workspacePath)
  const [hasTray, setHasTray] = useState(true)
  useEffect(() => {
    bridge.windowControls.getState().then(({ trayReady }) => setHasTray(trayReady), ignoreFailure)
  }, [])

  const trayNote = hasTray ? 'settings.close.hides' : 'settings.close.noTray'
  return (
    <>
      <ChoiceRow
        setting="closeBehavior"
        label="settings.close"
        name="settings.close.name"
        desc={closeBehavior === 'tray' ? trayNote : 'settings.close.quits'}
        options={(['tray', 'quit'] as const).map((value) => ({ value, label: t(`settings.close.${value}`) }))}
      />
      <SettingsSectionTitle>{t('settings.title.workspace')}</SettingsSectionTitle>
      <SettingRow
        label={t('settings.workspace')}
        desc={
          workspacePath === savedWorkspace
            ? t('settings.workspace.desc')
            : t('settings.workspace.staysBehind', { folder: savedWorkspace })
        }
      >
        <PathLabel path={workspacePath} />
        <Button onClick={pickWorkspace}>{t('common.browse')}</Button>
      </SettingRow>
      <SettingsSectionTitle>{t('settings.title.network')}</SettingsSectionTitle>
      <ProxyRows />
    </>
  )
}

/** It cannot be typed: the core process takes only a folder that the user has picked. */
async function pickWorkspace(): Promise<void> {
  const workspacePath = await bridge.config.pickDirectory().catch(ignoreFailure)
  if (workspacePath) editDraft({ workspacePath })
}
