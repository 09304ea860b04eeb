/*
 * Lets the user edit a list of domains as text, one to a line, and stores it as a preference when
 * the field loses focus. The text is local state, and the stored list is joined with line breaks
 * so that the two can be compared as strings. The note below the field is built from the
 * scheduler's status, so it does not follow the text while it is typed.
 */
import { normalizeDomains } from '@larkspan/core/schedule/taskRules.ts'
import { TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { Card } from '../../base/kit/Card.tsx'
import { Note } from '../../base/kit/Note.tsx'
import { showToast } from '../../base/kit/showToast.ts'
import { preferences, setPreference } from '../../base/state/preferences.ts'
import { succeeds } from './scheduleActions.ts'
import { scheduleStore } from './scheduleStore.ts'

/** The domains that unattended runs may reach. */
export function EgressCard() {
  const t = useText()
  const saved = preferences((state) => state.scheduleEgressAllow).join('\n')
  const status = scheduleStore((state) => state.status)
  // The stored list fills the field at mount only; a later change of the preference does not
  // overwrite the text.
  const [typed, setTyped] = useState(saved)

  async function save() {
    const domains = normalizeDomains(typed.split('\n'))
    // The field takes on the normalized list even if nothing is then stored. An unchanged list
    // causes neither a write nor a toast.
    setTyped(domains.join('\n'))
    if (
      domains.join('\n') !== saved &&
      (await succeeds(setPreference('scheduleEgressAllow', domains), 'schedules.saveFailed'))
    )
      showToast(
        t(domains.length > 0 ? 'schedules.egress.saved' : 'schedules.egress.cleared', { n: domains.length }),
      )
  }

  return (
    <Card className="ui-stack">
      <b>{t('schedules.egress.title')}</b>
      <textarea
        className="ui-input ui-input--md schedules__code"
        rows={4}
        spellCheck={false}
        aria-label={t('schedules.egress.title')}
        placeholder={'docs.example.com\nweather.example.org\nexample.net'}
        value={typed}
        onChange={(event) => setTyped(event.target.value)}
        onBlur={save}
      />
      <Note>{t('schedules.egress.note')}</Note>
      <Note>
        {status &&
          t(status.egressCustom ? 'schedules.egress.custom' : 'schedules.egress.builtIn', {
            n: status.egressAllow.length,
            domains: status.egressAllow.join(t('common.listSeparator')),
          })}
      </Note>
      <Note tone="warning" icon={<TriangleAlert />}>
        {t('schedules.egress.warning')}
      </Note>
    </Card>
  )
}
