/*
 * Shows the stored account: who is signed in and on which plan, how many credits are left, the
 * plans to buy, and a button to sign out or in. The profile comes from accessStore, and mounting
 * the page asks for a newer one, so the page first draws what is stored and redraws when the store
 * changes. Credits gets the same profile and has creditsOf turn it into figures. With no user the
 * page still renders, with dashes, the free plan and zeros.
 */
import './account.css'
import type { AccountProfile } from '@larkspan/core/types/account.ts'
import { CircleUser, ExternalLink, LogIn, LogOut, RefreshCw } from 'lucide-react'
import { useEffect, useTransition } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { Badge } from '../../base/kit/Badge.tsx'
import { Button } from '../../base/kit/Button.tsx'
import { Card } from '../../base/kit/Card.tsx'
import { Note } from '../../base/kit/Note.tsx'
import { Progress } from '../../base/kit/Progress.tsx'
import { SettingRow } from '../../base/kit/SettingRow.tsx'
import { accessStore } from '../modelAccess/accessStore.ts'
import { openSignIn, refreshProfile } from '../modelAccess/account.ts'
import { formatCredits } from '../modelAccess/formatFigures.ts'
import { openAccountPage, signOut } from './accountActions.ts'
import { creditsOf } from './creditsOf.ts'
import { PlanList } from './PlanList.tsx'

/**
 * A plan with no entry here is shown as its own name in capitals, so "team" would read "TEAM".
 * "free" never reaches this lookup, because it has a translated text.
 */
const PLAN_LABELS: Record<string, string> = { lite: 'Lite', pro: 'Pro', max: 'Max', admin: 'Admin' }

export function AccountSettingsPage() {
  const t = useText()
  const user = accessStore((state) => state.accountUser)
  const [isSigningOut, whileSigningOut] = useTransition()
  // The void matters: an effect may return only a cleanup function, and without it the promise
  // would be returned.
  useEffect(() => void refreshProfile(), [])

  // With || an empty plan string counts as free too, not just a missing one.
  const plan = user?.plan || 'free'
  return (
    <div className="account-page">
      <div className="account-page__identity">
        <CircleUser />
        <SettingRow label={<b>{user?.username || '—'}</b>} desc={user?.email || '—'}>
          <Badge tone={plan === 'free' ? 'neutral' : 'accent'}>
            {plan === 'free' ? t('ai.user.free') : (PLAN_LABELS[plan] ?? plan.toUpperCase())}
          </Badge>
          <Button size="sm" icon={<ExternalLink />} onClick={openAccountPage}>
            {t('ai.user.account')}
          </Button>
        </SettingRow>
      </div>
      <Credits user={user ?? {}} />
      {plan !== 'admin' && <PlanList />}
      <footer>
        {user ? (
          <Button
            size="sm"
            variant="danger-ghost"
            icon={<LogOut />}
            loading={isSigningOut}
            onClick={() => whileSigningOut(signOut)}
          >
            {t('ai.user.logout')}
          </Button>
        ) : (
          <Button size="sm" icon={<LogIn />} onClick={openSignIn}>
            {t('ai.user.signIn')}
          </Button>
        )}
      </footer>
    </div>
  )
}

function Credits({ user }: { user: AccountProfile }) {
  const t = useText()
  const [isRefreshing, whileRefreshing] = useTransition()
  // The bar follows used and limit, while remaining may be the service's own number. With 100 of
  // 300 used and a given remainder of 0, the card shows 0 / 300 beside a bar at 33.
  const { limit, used, other, remaining, total, percentUsed } = creditsOf(user)
  // Both bounds are exclusive and the percentage is a whole number: 70 is still success, 71 to 90
  // is a warning, and 91 upwards is an error.
  const tone = percentUsed > 90 ? 'error' : percentUsed > 70 ? 'warning' : 'success'
  return (
    <section>
      <SettingRow
        label={<b>{t('ai.user.billingTitle')}</b>}
        desc={t('ai.user.creditsNote', { total: formatCredits(total) })}
      >
        <Button
          size="sm"
          variant="ghost"
          icon={<RefreshCw />}
          loading={isRefreshing}
          onClick={() => whileRefreshing(refreshProfile)}
        >
          {t('ai.user.refresh')}
        </Button>
      </SettingRow>
      <div className="account-page__figures">
        <Card className="ui-stack">
          <Note>{t('ai.user.planCredits')}</Note>
          <b>
            {formatCredits(remaining)} / {limit}
          </b>
          <Progress sm value={percentUsed} color={tone} ariaLabel={t('ai.user.billingTitle')} />
          <Note>{t('ai.user.usedNote', { used: formatCredits(used), limit })}</Note>
        </Card>
        <Card className="ui-stack">
          <Note>{t('ai.user.otherCredits')}</Note>
          <b>{formatCredits(other)}</b>
          <Note>{t('ai.user.neverExpires')}</Note>
        </Card>
      </div>
    </section>
  )
}
