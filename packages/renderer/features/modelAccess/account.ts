/** Signing in and out, as far as the page is concerned. Either begins a new conversation. */
import type { AccountProfile, CodeRequest, SignInAnswer } from '@larkspan/core/types/account.ts'
import { roreruzOZI } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { aiStore } from '../chat/aiStore.ts'
import { newChat } from '../chat/sessions.ts'
import { loadBuiltinModels } from './models.ts'

const { auth } = roreruzOZI

/** Rises with each sign-in and sign-out: a profile that was asked for before is somebody else's. */
let userEpoch = 0

export const login: typeof auth.login = (...given) => auth.login(...given).then(enterIfSignedIn)
export const verifyLogin: typeof auth.verifyLogin = (...given) =>
  auth.verifyLogin(...given).then(enterIfSignedIn)
export const register: typeof auth.register = (...given) => auth.register(...given).then(enterIfSignedIn)

/** When the core process fails, this does too and nothing changes. */
export async function logout(): Promise<void> {
  await auth.logout()
  newChat()
  forgetUser()
}

/** Never fails. */
export async function restoreSignIn(): Promise<void> {
  if (!(await auth.hasService().catch(ignoreFailure))) return
  aiStore.setState({ hasAccountService: true })
  const answer = await auth.restoreSession().catch(ignoreFailure)
  if (!answer || !('ok' in answer)) return
  await takeUser(answer.user)
  // By now the core process has heard whether the service still knows the saved sign-in.
  await refreshProfile()
}

/** Fetches the credits anew, and notices a sign-in that has expired. Never fails. */
export async function refreshProfile(): Promise<void> {
  const askedIn = userEpoch
  const answer = aiStore.getState().accountUser && (await auth.getProfile().catch(ignoreFailure))
  if (!answer || askedIn !== userEpoch) return
  if ('user' in answer) aiStore.setState({ accountUser: answer.user })
  else if (answer.code === 'SIGNED_OUT') forgetUser()
}

function enterIfSignedIn<Answer extends SignInAnswer | CodeRequest>(answer: Answer): Answer {
  if ('ok' in answer) {
    newChat()
    void takeUser(answer.user)
  }
  return answer
}

function takeUser(accountUser: AccountProfile): Promise<void> {
  userEpoch++
  aiStore.setState({ accountUser, signInOpen: false })
  return loadBuiltinModels()
}

function forgetUser(): void {
  userEpoch++
  aiStore.setState({ accountUser: null, builtInModels: [] })
}
