/** What the menu and the Settings page both offer. None of these throws. */
import { bridge } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { logout } from '../modelAccess/account.ts'

export const signOut = (): Promise<void> => logout().catch(ignoreFailure)

export const openAccountPage = (): void => void bridge.auth.openAccountPage().catch(ignoreFailure)
