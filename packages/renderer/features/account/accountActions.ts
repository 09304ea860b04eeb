/** What the menu and the Settings page both offer. None of these throws. */
import { roreruzOZI } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { accessStore } from '../modelAccess/accessStore.ts'
import { logout } from '../modelAccess/account.ts'

export function openSignIn(): void {
  uiStore.getState().setSettingsOpen(false)
  accessStore.setState({ signInOpen: true })
}

export const signOut = (): Promise<void> => logout().catch(ignoreFailure)

export const openAccountPage = (): void => void roreruzOZI.auth.openAccountPage().catch(ignoreFailure)
