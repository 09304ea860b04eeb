/** The two settings for all tasks. Each is stored at once, apart from the dialog's own Save. */
import { DEFAULT_DAILY_CAP } from '@larkspan/core/schedule/records.ts'
import { useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { timeAgo } from '../../base/i18n/timeAgo.ts'
import { Card } from '../../base/kit/Card.tsx'
import { Input } from '../../base/kit/Input.tsx'
import { Note } from '../../base/kit/Note.tsx'
import { showToast } from '../../base/kit/showToast.ts'
import { Toggle } from '../../base/kit/Toggle.tsx'
import { preferences, setPreference } from '../../base/state/preferences.ts'
import { succeeds } from './scheduleActions.ts'
import { scheduleStore } from './scheduleStore.ts'

/**
 * Keeps no copy of the switch's state: isOn comes from the preference, so a change that was not
 * stored needs no undoing here.
 */
export function MasterCard() {
  const t = useText()
  const isOn = preferences((state) => state.scheduleEnabled)
  // Zero stands for a status that has not arrived as well as for no wake reported, and hides the
  // line about the last wake.
  const lastWakeAtMs = scheduleStore((state) => state.status?.lastWakeAtMs ?? 0)

  async function turn(on: boolean) {
    if (await succeeds(setPreference('scheduleEnabled', on), 'schedules.saveFailed'))
      showToast(t(on ? 'schedules.master.on' : 'schedules.master.off'))
  }

  return (
    <Card className="schedules__setting">
      <div>
        <b>{t('schedules.title')}</b>
        <Note>{t('schedules.master.note')}</Note>
        <Note>
          {lastWakeAtMs > 0 && t('schedules.master.lastWake', { time: timeAgo(lastWakeAtMs, Date.now(), t) })}
        </Note>
      </div>
      <Toggle checked={isOn} onChange={turn} ariaLabel={t('schedules.master.switch')} />
    </Card>
  )
}

/**
 * A stored cap equal to the default is shown as an empty field with the default as placeholder;
 * only a different cap is written out as a value.
 */
export function DailyCapCard() {
  const t = useText()
  const cap = preferences((state) => state.scheduleDailyCreditCap)
  // Undefined while nothing is being typed, so that the field follows the stored cap; an empty
  // string means that the user has cleared it.
  const [typed, setTyped] = useState<string>()

  async function save() {
    // Ends the edit first, so that a refused entry gives way to the stored cap. The checks below
    // still see the text, since typed keeps its value within this render.
    setTyped(undefined)
    if (typed === undefined) return
    // A blank entry asks for the default; without this test Number('') would give 0 and be refused
    // below.
    const wanted = typed.trim() ? Number(typed) : DEFAULT_DAILY_CAP
    // 0 and -5 fail the first test, and so does NaN, for which the comparison is false. 1e999
    // becomes Infinity and fails the second.
    if (!(wanted > 0 && Number.isFinite(wanted))) return showToast(t('schedules.cap.invalid'))
    if (
      wanted !== cap &&
      (await succeeds(setPreference('scheduleDailyCreditCap', wanted), 'schedules.saveFailed'))
    )
      showToast(
        t(typed.trim() ? 'schedules.cap.set' : 'schedules.cap.reset', { cap: wanted, default: wanted }),
      )
  }

  return (
    <Card className="schedules__setting">
      <div>
        <b>{t('schedules.cap.title')}</b>
        <Note>{t('schedules.cap.note', { default: DEFAULT_DAILY_CAP })}</Note>
      </div>
      <div className="inline-field">
        <Input
          type="number"
          min={1}
          value={typed ?? (cap === DEFAULT_DAILY_CAP ? '' : cap)}
          placeholder={String(DEFAULT_DAILY_CAP)}
          ariaLabel={t('schedules.cap.field')}
          onChange={(event) => setTyped(event.target.value)}
          onBlur={save}
        />
        <span className="ui-note">{t('schedules.cap.unit')}</span>
      </div>
    </Card>
  )
}
