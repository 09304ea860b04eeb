import { useCallback, useEffect, useState } from 'react'
import { bridge } from '../../../base/bridge.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { Input } from '../../../base/kit/Input.tsx'
import { ignoreFailure } from '../../../base/kit/ignoreFailure.ts'
import { Select } from '../../../base/kit/Select.tsx'
import { SettingRow } from '../../../base/kit/SettingRow.tsx'
import { editDraft, useDraft, useDraftText } from '../settingsDraft.ts'

const MODES = ['system', 'manual', 'off'] as const
const EXAMPLE_PROXY = 'http://127.0.0.1:7890'

export function ProxyRows() {
  const t = useDraftText()
  const { proxy } = useDraft()
  const [detected, setDetected] = useState('')
  const refresh = useCallback(() => {
    bridge.proxy.getStatus().then(({ systemProbe }) => setDetected(systemProbe), ignoreFailure)
  }, [])
  useEffect(refresh, [refresh])

  const textRow = (
    field: Exclude<keyof typeof proxy, 'mode'>,
    label: string,
    example: string,
    desc?: string,
  ) => (
    <SettingRow label={label} desc={desc}>
      <Input
        ariaLabel={label}
        placeholder={example}
        value={proxy[field]}
        onChange={(event) => editDraft({ proxy: { ...proxy, [field]: event.target.value } })}
      />
    </SettingRow>
  )
  return (
    <>
      <SettingRow label={t('settings.proxy')} desc={t('settings.proxy.desc')}>
        <Select
          ariaLabel={t('settings.proxy.name')}
          options={MODES.map((value) => ({ value, label: t(`settings.proxy.${value}`) }))}
          value={proxy.mode}
          onChange={(mode) => editDraft({ proxy: { ...proxy, mode } })}
        />
      </SettingRow>
      {proxy.mode === 'manual' && (
        <>
          {textRow('httpProxy', t('settings.proxy.http'), EXAMPLE_PROXY)}
          {textRow('httpsProxy', t('settings.proxy.https'), EXAMPLE_PROXY)}
          {textRow(
            'noProxy',
            t('settings.proxy.bypass'),
            'nas.local,git.example.com',
            t('settings.proxy.bypassDesc'),
          )}
        </>
      )}
      <SettingRow label={t('settings.proxy.detected')}>
        <code title={detected}>{detected || t('settings.proxy.none')}</code>
        <Button onClick={refresh}>{t('settings.proxy.refresh')}</Button>
      </SettingRow>
    </>
  )
}
