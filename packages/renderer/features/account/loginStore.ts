/** The sign-in screen: which form shows and what was typed. All of it is forgotten when the screen closes. */
import { makeStore } from '../../base/kit/makeStore.ts'

/** "verify" is the second step of "login", and "reset" that of "forgot". */
export type LoginForm = 'login' | 'verify' | 'register' | 'forgot' | 'reset'

const NOTHING_TYPED = {
  identifier: '',
  email: '',
  password: '',
  code: '',
  invite: '',
  resetEmail: '',
  newPassword: '',
  confirmation: '',
}

export type LoginField = keyof typeof NOTHING_TYPED

export interface LoginState extends Record<LoginField, string> {
  form: LoginForm
  /** Joins the mailed code to the password that was accepted. */
  loginToken: string
  info: string
  error: string
  /** The one request whose answer still counts. */
  request?: { kind: 'submit' | 'send' }
  /** From when on another code may be asked for. */
  resendAt: number
  resendResetAt: number
}

export const loginStore = makeStore<LoginState>(() => ({
  ...NOTHING_TYPED,
  form: 'login',
  loginToken: '',
  info: '',
  error: '',
  resendAt: 0,
  resendResetAt: 0,
}))

/** Names, addresses and the password stay; codes, messages and a waiting answer belong to the form that is left. */
export function showForm(form: LoginForm, change: Partial<LoginState> = {}): void {
  const left = {
    code: '',
    invite: '',
    newPassword: '',
    confirmation: '',
    loginToken: '',
    info: '',
    error: '',
  }
  loginStore.setState({ ...left, request: undefined, form, ...change })
}

export function forgetLogin(): void {
  loginStore.setState(loginStore.getInitialState(), true)
}
