/** Signing in, registering and resetting a password, in the place of the chat. */
import { columnStore } from '../chat/columnStore.ts'
import './account.css'
import { X } from 'lucide-react'
import { type ComponentType, useEffect, useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { LinkButton } from '../../base/kit/LinkButton.tsx'
import { Logo } from '../../base/kit/Logo.tsx'
import { Note } from '../../base/kit/Note.tsx'
import { Tabs } from '../../base/kit/Tabs.tsx'
import { accessStore } from '../modelAccess/accessStore.ts'
import { chooseOwnModel } from '../modelAccess/requireModel.ts'
import { submitAuthForm } from './loginActions.ts'
import { LoginInput, SendCodeButton, SubmitButton } from './loginControls.tsx'
import { forgetLogin, type LoginForm, loginStore, showForm } from './loginStore.ts'

/**
 * The Record type makes a new LoginForm member a type error until it has a component here. The
 * functions stand further down, which works because function declarations are hoisted.
 */
const FORMS: Record<LoginForm, ComponentType> = {
  login: SignInForm,
  verify: VerifyForm,
  register: RegisterForm,
  forgot: ForgotForm,
  reset: ResetForm,
}

const close = () => accessStore.setState({ signInOpen: false })

/**
 * Gives up signing in and lets chooseOwnModel go on: it activates one of the user's own models, or
 * points the settings at the models tab when there is none.
 */
function toOwnKey(): void {
  close()
  chooseOwnModel()
}

export function LoginScreen() {
  const t = useText()
  const form = loginStore((state) => state.form)
  // forgetLogin is returned as the cleanup, not called on mount. When the screen goes, it wipes
  // passwords and codes and clears the waiting request, so an answer that comes later no longer
  // matches in ask and is dropped.
  useEffect(() => forgetLogin, [])
  // The function that giveWayInColumn returns ends the subscription, so an unmounted screen no
  // longer reacts to the column.
  useEffect(giveWayInColumn, [])
  // Each form is a component type of its own, so changing the form unmounts the old one. Its local
  // state, such as the open invite input, starts afresh, while typed values live on in loginStore.
  const Form = FORMS[form]
  // "forgot" and "reset" share one heading and a link back. "verify" keeps the heading of the
  // login but shows neither tabs nor that link, as it has its own way back.
  const isResetting = form === 'forgot' || form === 'reset'
  return (
    <div className="login">
      <form
        noValidate
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load a page. The values are
          // taken from loginStore, so the event is not needed any further.
          event.preventDefault()
          void submitAuthForm()
        }}
      >
        <header>
          <Logo />
          <h2>{t(isResetting ? 'ai.auth.forgotTitle' : 'ai.auth.loginTitle')}</h2>
          <Note>{t(isResetting ? 'ai.auth.forgotSubtitle' : 'ai.auth.loginSubtitle')}</Note>
        </header>
        {(form === 'login' || form === 'register') && (
          <Tabs
            items={[
              { key: 'login', label: t('ai.auth.tabLogin') },
              { key: 'register', label: t('ai.auth.tabRegister') },
            ]}
            activeKey={form}
            onChange={showForm}
          />
        )}
        <Form />
        {form === 'login' && <LinkButton onClick={toOwnKey}>{t('ai.auth.ownKey')}</LinkButton>}
        {isResetting && <LinkButton onClick={() => showForm('login')}>{t('ai.auth.backToLogin')}</LinkButton>}
      </form>
      <IconButton size="sm" label={t('common.close')} icon={<X />} onClick={close} />
    </div>
  )
}

/** Whoever asks for the chat, or for a background run in its place, would else see nothing happen. */
function giveWayInColumn(): () => void {
  return columnStore.subscribe((now, before) => {
    // The store also reports changes that have nothing to do with this screen, so the two fields
    // are compared with their former values. Closing on every change would shut the screen while
    // someone is typing.
    if (now.focusTick !== before.focusTick || now.attached !== before.attached) close()
  })
}

function SignInForm() {
  const t = useText()
  return (
    <>
      <LoginInput autoFocus field="identifier" autoComplete="username" label="ai.auth.emailOrUser" />
      <LoginInput field="password" type="password" autoComplete="current-password" label="ai.auth.password" />
      <LinkButton onClick={() => showForm('forgot')}>{t('ai.auth.forgotLink')}</LinkButton>
      <SubmitButton label="ai.auth.submitLogin" />
      <Consent opening={t('ai.auth.agreeLogin')} />
    </>
  )
}

/**
 * Comes up when a login is answered with a request for a mailed code. Switching the account
 * empties the password, which showForm would otherwise keep, and sets resendAt to 0, because the
 * register form counts down from the same field.
 */
function VerifyForm() {
  const t = useText()
  return (
    <>
      <div>
        <h3>{t('ai.auth.verifyIdentity')}</h3>
        <p className="ui-note">
          {t('ai.auth.backToLogin')} ·{' '}
          <LinkButton onClick={() => showForm('login', { password: '', resendAt: 0 })}>
            {t('ai.auth.switchAccount')}
          </LinkButton>
        </p>
      </div>
      <LoginInput autoFocus field="code" label="ai.auth.emailCode" />
      <SendCodeButton isResend />
      <SubmitButton label="ai.auth.submitVerify" />
    </>
  )
}

function RegisterForm() {
  const t = useText()
  const [hasInvite, setHasInvite] = useState(false)
  // The invite is emptied in both directions. Submitting reads the store and not the visible
  // inputs, so a code that was typed and then hidden would otherwise still be sent.
  function switchInvite() {
    setHasInvite(!hasInvite)
    loginStore.setState({ invite: '' })
  }
  return (
    <>
      <LoginInput autoFocus field="email" type="email" label="ai.auth.email">
        <SendCodeButton />
      </LoginInput>
      <LoginInput field="password" type="password" label="ai.auth.password" />
      <LoginInput field="code" label="ai.auth.code" />
      <LinkButton onClick={switchInvite}>
        {t(hasInvite ? 'ai.auth.inviteHide' : 'ai.auth.inviteToggle')}
      </LinkButton>
      {hasInvite && <LoginInput autoFocus field="invite" label="ai.auth.invite" />}
      <SubmitButton label="ai.auth.submitRegister" />
      <Consent opening={t('ai.auth.agreeRegister')} />
    </>
  )
}

/**
 * The button beside the address mails the code; submitting sends nothing and only moves on to
 * "reset", so a person who already has a code can go straight there.
 */
function ForgotForm() {
  return (
    <>
      <LoginInput
        autoFocus
        field="resetEmail"
        type="email"
        label="ai.auth.email"
        placeholder="ai.auth.emailResetPlaceholder"
      >
        <SendCodeButton />
      </LoginInput>
      <SubmitButton label="ai.auth.next" />
    </>
  )
}

/**
 * The address is not asked for again: both submitting and resending use the resetEmail typed in
 * the form before.
 */
function ResetForm() {
  return (
    <>
      <LoginInput autoFocus field="code" label="ai.auth.forgotCode" />
      <LoginInput field="newPassword" type="password" label="ai.auth.newPassword" />
      <LoginInput field="confirmation" type="password" label="ai.auth.confirmPassword" />
      <SendCodeButton isResend />
      <SubmitButton label="ai.auth.resetPassword" />
    </>
  )
}

/**
 * The page name serves twice, as the argument of openLegalPage and as the end of the text key, so
 * a further page needs a text of the same name.
 */
function Consent({ opening }: { opening: string }) {
  const t = useText()
  const drawLink = (page: 'terms' | 'privacy') => (
    <LinkButton onClick={() => bridge.auth.openLegalPage(page).catch(ignoreFailure)}>
      {t(`ai.auth.${page}`)}
    </LinkButton>
  )
  return (
    <p className="ui-note">
      {opening}
      {drawLink('terms')}
      {t('ai.auth.and')}
      {drawLink('privacy')}
    </p>
  )
}
