/** The account's button in the toolbar. Without an account service it is not there. */
import './account.css'
import type { AccountProfile } from '@larkspan/core/types/account.ts'
import { ExternalLink, LogIn, LogOut, Settings, User } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { Menu, type MenuItem } from '../../base/kit/Menu.tsx'
import { Progress } from '../../base/kit/Progress.tsx'
import { uiStore } from '../../base/state/uiStore.ts'
import { accessStore } from '../modelAccess/accessStore.ts'
import { openSignIn, refreshProfile } from '../modelAccess/account.ts'
import { formatCredits } from '../modelAccess/formatFigures.ts'
import { openAccountPage, signOut } from './accountActions.ts'
import { creditsOf } from './creditsOf.ts'

/**
 * One minute between two refreshes of the profile.
 */
const REFRESH_MS = 60_000
/** As in the style sheet. */
const MENU_WIDTH = 280

/**
 * An empty username falls through to the email, and no user at all gives an empty string.
 */
const nameOf = (user: AccountProfile | null) => user?.username || user?.email || ''

export function AccountMenu() {
  const t = useText()
  const hasService = accessStore((state) => state.hasAccountService)
  const user = accessStore((state) => state.accountUser)
  // Both the place of the menu and whether it is open: undefined means closed. The menu's right
  // edge lines up with the button's, so a button ending at 1000 px puts the menu's left edge at
  // 720.
  const [anchor, setAnchor] = useState<DOMRect>()
  const isSignedIn = user !== null
  // Depends on being signed in and not on the profile itself, so a refreshed profile object does
  // not restart the timer. Signing out runs the clean-up.
  useEffect(() => (isSignedIn ? keepProfileFresh() : undefined), [isSignedIn])
  // Comes after the hooks, because React needs the same hooks in the same order at every render.
  if (!hasService) return null

  const items: MenuItem[] = user
    ? [
        {
          label: t('toolbar.settings'),
          icon: <Settings />,
          // Sets just the open flag, so the settings keep the section that was last asked for.
          run: () => uiStore.getState().setSettingsOpen(true),
        },
        { label: t('ai.user.account'), icon: <ExternalLink />, run: openAccountPage },
        { label: t('ai.user.logout'), icon: <LogOut />, danger: true, run: signOut },
      ]
    : [{ label: t('ai.user.signIn'), icon: <LogIn />, run: openSignIn }]
  // Destructuring takes the first whole code point, so a name that starts with an emoji is not cut
  // in half. An empty name gives undefined, and the button shows the user icon.
  const [initial] = nameOf(user)
  return (
    <>
      <IconButton
        label={nameOf(user) || t('settings.title.account')}
        icon={initial ? <span className="account-avatar">{initial.toUpperCase()}</span> : <User />}
        aria-haspopup="menu"
        aria-expanded={anchor !== undefined}
        onClick={(event) => setAnchor(event.currentTarget.getBoundingClientRect())}
      />
      {anchor && (
        <Menu
          at={{ x: anchor.right - MENU_WIDTH, y: anchor.bottom + 4 }}
          ariaLabel={t('settings.title.account')}
          heading={
            <div className="account-summary">{user ? <Usage user={user} /> : t('ai.user.signInNote')}</div>
          }
          groups={[items]}
          onClose={() => setAnchor(undefined)}
        />
      )}
    </>
  )
}

function Usage({ user }: { user: AccountProfile }) {
  const t = useText()
  // The ring turns to the error colour above 90 percent: 90 still has the accent colour, 91 does
  // not.
  const { remaining, limit, other, percentUsed } = creditsOf(user)
  return (
    <>
      <Progress
        variant="circular"
        size={62}
        value={percentUsed}
        color={percentUsed > 90 ? 'error' : 'accent'}
        ariaLabel={t('ai.user.billingTitle')}
      >
        {percentUsed}%
      </Progress>
      <div>
        <b className="ui-cut">{nameOf(user)}</b>
        <p>
          {t('ai.user.planCredits')}{' '}
          <span>
            {formatCredits(remaining)} / {limit}
          </span>
        </p>
        <p>
          {t('ai.user.otherCredits')} <span>{formatCredits(other)}</span>
        </p>
      </div>
    </>
  )
}

/** Credits also change elsewhere: bought in the browser, or spent by a background run. */
function keepProfileFresh(): () => void {
  // A hidden page skips its turn but the timer goes on; the focus listener catches up as soon as
  // the user returns, without waiting for the next tick.
  const refresh = () => document.hidden || refreshProfile()
  const timer = setInterval(refresh, REFRESH_MS)
  window.addEventListener('focus', refresh)
  // React calls this as the effect's clean-up. It has to remove the very same `refresh` function
  // that was added, or the listener would stay.
  return () => {
    clearInterval(timer)
    window.removeEventListener('focus', refresh)
  }
}
