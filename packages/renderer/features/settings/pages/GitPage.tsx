import { useEffect, useState } from 'react'
import { bridge } from '../../../base/bridge.ts'
import { isWindows } from '../../../base/isWindows.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { InfoTip } from '../../../base/kit/InfoTip.tsx'
import { Input } from '../../../base/kit/Input.tsx'
import { ignoreFailure } from '../../../base/kit/ignoreFailure.ts'
import { SettingRow } from '../../../base/kit/SettingRow.tsx'
import { setPreference } from '../../../base/state/preferences.ts'
import { editDraft, useDraft, useDraftText } from '../settingsDraft.ts'

export function GitPage() {
  const t = useDraftText()
  const { gitPath } = useDraft()
  const [probe, setProbe] = useState<{ ok: boolean; text: string }>()
  useEffect(() => void bridge.git.probe().then(setProbe, ignoreFailure), [])

  async function browse() {
    const filters = isWindows ? [{ name: t('settings.git.filter'), extensions: ['exe'] }] : undefined
    const picked = await bridge.config.pickFile(filters).catch(ignoreFailure)
    if (picked) editDraft({ gitPath: picked })
  }

  /** The path is written at once, since it is the core process that looks. */
  async function redetect() {
    if ((await setPreference('gitPath', gitPath)).ok)
      await bridge.git.redetect().then(setProbe, ignoreFailure)
  }

  const status = probe ? `${probe.ok ? '' : '⚠ '}${probe.text}` : t('settings.git.checking')
  return (
    <>
      <SettingRow label={t('settings.git.path')} desc={t('settings.git.pathDesc')}>
        <Input
          ariaLabel={t('settings.git.path')}
          placeholder={t('settings.git.auto')}
          value={gitPath}
          onChange={(event) => editDraft({ gitPath: event.target.value })}
        />
        <Button onClick={browse}>{t('common.browse')}</Button>
      </SettingRow>
      <SettingRow label={t('settings.git.status')} desc={status}>
        <Button onClick={redetect}>{t('settings.git.redetect')}</Button>
      </SettingRow>
      <p className="settings__note">
        {t('settings.git.notBundled')} <InfoTip align="left" text={t('settings.git.notBundledTip')} />
      </p>
    </>
  )
}
