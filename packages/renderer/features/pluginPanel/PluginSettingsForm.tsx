/** The form that is made from a plugin's settings schema. Its edits last only while it is shown. */
import { asFailure } from '@larkspan/core/result.ts'
import type { PluginSettingsGroup } from '@larkspan/core/types/plugin.ts'
import { useEffect, useMemo, useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { type Translate, useText } from '../../base/i18n/text.ts'
import { Badge } from '../../base/kit/Badge.tsx'
import { Button } from '../../base/kit/Button.tsx'
import { EmptyPanel } from '../../base/kit/EmptyPanel.tsx'
import { manifestText } from '../plugins/manifestText.ts'
import { SettingControl } from './SettingControl.tsx'
import {
  defaultsOf,
  expandDottedKeys,
  findBadAddress,
  type SettingValues,
  valuesOf,
  withEntry,
} from './settingValues.ts'

/**
 * Edits go into `values` and reach the core only through save(). `stored` is the object that the
 * core last gave or accepted, and comparing the two by identity tells whether something is
 * unsaved.
 */
export function PluginSettingsForm({
  pluginId,
  groups,
}: {
  pluginId: string
  groups: PluginSettingsGroup[]
}) {
  const t = useText()
  // The effect that loads depends on this array. A new one on each render would fetch again after
  // every edit and overwrite it.
  const settings = useMemo(() => groups.flatMap((group) => group.settings ?? []), [groups])
  const [values, setValues] = useState<SettingValues | 'loading' | 'failed'>('loading')
  /** As the core has them. */
  const [stored, setStored] = useState<SettingValues>()
  /** What stands in the lists' fields for new entries. */
  const [typed, setTyped] = useState<Record<string, string>>({})
  const [isSaving, setSaving] = useState(false)
  // Keeps a function instead of a text, so that the message is put into words at each render, in
  // the language of that moment.
  const [message, setMessage] = useState<{ ok: boolean; say(t: Translate): string } | null>(null)

  useEffect(() => {
    bridge.plugins.getSettings(pluginId).then(
      (answer) => {
        const values = valuesOf(settings, answer)
        // The same object goes into both states, so a form that has just loaded does not count as
        // edited.
        setValues(values)
        setStored(values)
      },
      () => setValues('failed'),
    )
  }, [pluginId, settings])

  async function save(shown: SettingValues) {
    // A copy, because `shown` is the object in the state and may be `stored` as well.
    const values = { ...shown }
    for (const [key, text] of Object.entries(typed))
      if (text.trim()) values[key] = withEntry(values[key], text)
    // Checked before any state changes, so a refused save leaves the fields and the typed entries
    // as they are.
    const bad = findBadAddress(settings, values)
    if (bad)
      return setMessage({
        ok: false,
        say: (t) => t('pluginSettings.badAddress', { title: manifestText(pluginId, bad.title) }),
      })
    setValues(values)
    setTyped({})
    setSaving(true)
    setMessage(null)
    // A rejection becomes an answer that is not ok, so the lines below run in that case as well
    // and the button is released.
    const answer = await bridge.plugins.setSettings(pluginId, expandDottedKeys(values)).catch(asFailure)
    // After an edit made during the wait, `values` is a newer object than this one, and the form
    // goes on saying that it is unsaved.
    if (answer.ok) setStored(values)
    // One such setting in the form is enough, whether or not its value was changed.
    const saved = settings.some((setting) => setting.restartRequired)
      ? 'pluginSettings.applying'
      : 'pluginSettings.saved'
    setMessage({
      ok: answer.ok,
      say(t) {
        if (!answer.ok) return answer.error || t('pluginSettings.saveFailed')
        return t(answer.losesPasswords ? 'pluginSettings.losesPasswords' : saved)
      },
    })
    setSaving(false)
  }

  // Changes only the form. The core keeps its values until the user saves.
  function restoreDefaults() {
    setValues(defaultsOf(settings))
    setTyped({})
    setMessage(null)
  }

  if (values === 'loading') return null
  if (values === 'failed') return <EmptyPanel desc={t('pluginSettings.loadFailed')} />
  if (settings.length === 0) return <EmptyPanel desc={t('pluginSettings.none')} />
  // Going back to the old text by hand still counts as unsaved, since each edit makes a new
  // object. The notice takes the place of a success message, but not of an error.
  const isUnsaved = !isSaving && (values !== stored || Object.values(typed).some((text) => text.trim()))
  return (
    <div className="plugin-settings">
      {groups.map((group) => (
        <section key={group.id}>
          {groups.length > 1 && <h3>{manifestText(pluginId, group.title)}</h3>}
          {group.settings?.map((setting) => (
            <div key={setting.key} className="plugin-setting">
              <div className="plugin-setting__name">
                {manifestText(pluginId, setting.title)}{' '}
                {setting.restartRequired && <Badge>{t('pluginSettings.needsRestart')}</Badge>}
                {setting.description && <small>{setting.description}</small>}
              </div>
              <SettingControl
                setting={{ ...setting, title: manifestText(pluginId, setting.title) }}
                value={values[setting.key]}
                onChange={(value) => setValues({ ...values, [setting.key]: value })}
                typed={typed[setting.key] ?? ''}
                onType={(text) => setTyped({ ...typed, [setting.key]: text })}
              />
            </div>
          ))}
        </section>
      ))}
      <footer>
        <Button variant="primary" size="sm" disabled={isSaving} onClick={() => save(values)}>
          {t(isSaving ? 'pluginSettings.saving' : 'pluginSettings.save')}
        </Button>
        <Button size="sm" onClick={restoreDefaults}>
          {t('pluginSettings.restore')}
        </Button>
        {isUnsaved && message?.ok !== false ? (
          <output>{t('pluginSettings.notSaved')}</output>
        ) : (
          <output className={message?.ok ? 'is-success' : 'is-error'}>{message?.say(t)}</output>
        )}
      </footer>
    </div>
  )
}
