/** The plans that can be bought. Paying happens in the browser, on the service's own page. */
import type { PaymentPlan } from '@larkspan/core/types/account.ts'
import { useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { LinkButton } from '../../base/kit/LinkButton.tsx'
import { Note } from '../../base/kit/Note.tsx'
import { SettingRow, SettingsSectionTitle } from '../../base/kit/SettingRow.tsx'
import { openAccountPage } from './accountActions.ts'

/**
 * The rejection is caught here because the click handler does not wait for the promise, and it
 * would otherwise go unhandled.
 */
const openPlanPayment = (id: string) => bridge.auth.openPaymentPage(id).catch(ignoreFailure)

export function PlanList() {
  const t = useText()
  const [isOpen, setOpen] = useState(false)
  // Undefined means that no list has come yet and brings up the loading or error note. An empty
  // list counts as loaded and shows neither.
  const [plans, setPlans] = useState<PaymentPlan[]>()
  const [hasFailed, setFailed] = useState(false)

  // Runs at every opening, so the list is asked for anew each time. Plans from an earlier opening
  // stay visible meanwhile, and if the new request fails they remain, since the error note is
  // drawn only while plans is undefined.
  async function open() {
    setOpen(true)
    setFailed(false)
    const answer = await bridge.payment.getPlans().catch(ignoreFailure)
    // Anything but an array counts as a failure, which covers both an error object as the answer
    // and what is left after a caught rejection.
    if (Array.isArray(answer)) setPlans(answer)
    else setFailed(true)
  }

  return (
    <section>
      <SettingsSectionTitle>{t('ai.user.planSection')}</SettingsSectionTitle>
      <SettingRow label={t('ai.user.upgrade')} desc={t('ai.user.payNote')}>
        <Button
          size="sm"
          variant={isOpen ? 'secondary' : 'primary'}
          aria-expanded={isOpen}
          onClick={() => (isOpen ? setOpen(false) : open())}
        >
          {t('ai.user.choosePlan')}
        </Button>
      </SettingRow>
      {isOpen && (
        <div className="account-page__plans">
          <LinkButton onClick={openAccountPage}>{t('ai.user.more')}</LinkButton>
          {!plans &&
            (hasFailed ? (
              <Note tone="error">{t('ai.auth.err.networkRetry')}</Note>
            ) : (
              <Note>{t('ai.user.loading')}</Note>
            ))}
          {plans?.map(({ id, name, label, price }) => (
            <SettingRow key={id} label={name ?? id} desc={label}>
              {price !== undefined && <b>¥{price}</b>}
              <Button size="sm" onClick={() => openPlanPayment(id)}>
                {t('ai.user.buy')}
              </Button>
            </SettingRow>
          ))}
        </div>
      )}
    </section>
  )
}
