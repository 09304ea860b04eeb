/** What the forms of the sign-in screen are made of. */
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { type ReactNode, useEffect, useId, useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { Field } from '../../base/kit/Field.tsx'
import { Input } from '../../base/kit/Input.tsx'
import { LinkButton } from '../../base/kit/LinkButton.tsx'
import { sendCode } from './loginActions.ts'
import { type LoginField, loginStore } from './loginStore.ts'

/** The texts that have a placeholder beside them. */
type Label = { [Key in AppTextKey]: `${Key}Placeholder` extends AppTextKey ? Key : never }[AppTextKey]

interface LoginInputProps {
  field: LoginField
  label: Label
  placeholder?: AppTextKey
  type?: 'email' | 'password'
  /** What the browser may fill in, if anything. */
  autoComplete?: 'username' | 'current-password'
  autoFocus?: boolean
  /** Stands beside the input. */
  children?: ReactNode
}

/**
 * The placeholder key is derived from the label, so "ai.auth.code" looks up
 * "ai.auth.codePlaceholder"; the Label type admits only texts that have one. The remaining props
 * go to the input unchanged.
 */
export function LoginInput({
  field,
  label,
  placeholder = `${label}Placeholder`,
  children,
  ...rest
}: LoginInputProps) {
  const t = useText()
  const id = useId()
  // Selects a single field, so typing in one input does not redraw the others.
  const value = loginStore((state) => state[field])
  return (
    <Field label={t(label)} htmlFor={id}>
      <div className="login__input">
        <Input
          id={id}
          value={value}
          placeholder={t(placeholder)}
          onChange={(event) => loginStore.setState({ [field]: event.target.value })}
          {...rest}
        />
        {children}
      </div>
    </Field>
  )
}

/** Counts down until another code may be asked for. */
export function SendCodeButton({ isResend }: { isResend?: boolean }) {
  const t = useText()
  const request = loginStore((state) => state.request)
  // The reset forms have a waiting time of their own, so a code mailed for a registration does not
  // hold up one for a forgotten password.
  const seconds = useSecondsUntil(
    loginStore((state) =>
      state.form === 'forgot' || state.form === 'reset' ? state.resendResetAt : state.resendAt,
    ),
  )
  const Control = isResend ? LinkButton : Button
  // While the wait lasts, the seconds take the place of the text, for example "42s". The dots
  // further down replace either one, but only while a code is being sent; a submit under way just
  // disables the control.
  const label = seconds > 0 ? `${seconds}s` : t(isResend ? 'ai.auth.resendCode' : 'ai.auth.sendCode')
  return (
    <Control disabled={request !== undefined || seconds > 0} onClick={sendCode}>
      {request?.kind === 'send' ? '...' : label}
    </Control>
  )
}

/** With the form's messages above it. */
export function SubmitButton({ label }: { label: AppTextKey }) {
  const t = useText()
  // Without a selector this follows the whole store and is redrawn at each keystroke as well.
  const { info, error, request } = loginStore()
  const isSubmitting = request?.kind === 'submit'
  return (
    <>
      {info && (
        <p className="ui-notice ui-tone--success" role="status">
          {info}
        </p>
      )}
      {error && (
        <p className="ui-notice ui-tone--error" role="alert">
          {error}
        </p>
      )}
      <Button type="submit" variant="primary" size="lg" loading={isSubmitting}>
        {t(isSubmitting ? 'ai.auth.submitWait' : label)}
      </Button>
    </>
  )
}

function useSecondsUntil(time: number): number {
  const [, redraw] = useState(0)
  // Rounding up keeps the control closed until the time is really reached: 59,200 ms show as 60
  // and the last 300 ms still as 1. A time of 0 or one in the past gives 0.
  const seconds = Math.max(0, Math.ceil((time - Date.now()) / 1000))
  useEffect(() => {
    // The state value is never read; a new number merely forces a redraw, which works out the
    // seconds again. Looking four times a second keeps the display close to the clock. The effect
    // is renewed when the second changes and sets no timer at 0, and clearInterval accepts
    // undefined.
    const timer = seconds > 0 ? setInterval(() => redraw(Date.now()), 250) : undefined
    return () => clearInterval(timer)
  }, [seconds])
  return seconds
}
