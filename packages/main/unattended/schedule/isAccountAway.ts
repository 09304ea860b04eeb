import type { ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { getAccountToken } from '../../account/accountSession.ts'
import { say } from '../../base/say.ts'

/** Then a task on a hosted model waits: nobody else pays for it. */
export const isAccountAway = ({ execPath, account }: ScheduledTask): boolean =>
  execPath === 'account' && !getAccountToken(account)

export const whyAccountAway = ({ account }: ScheduledTask): string =>
  say(account ? 'schedule.run.otherAccount' : 'schedule.run.signedOut', { account: account ?? '' })
