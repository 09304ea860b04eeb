/** The users, their sessions and their credits, and the codes that were mailed to them. What is refused throws. */
import { randomInt, randomUUID, scryptSync } from 'node:crypto'
import type { AccountProfile, CodeRequest } from '@larkspan/core/types/account.ts'
import { Refusal } from './Refusal.ts'

const CODE_LIFE_MS = 10 * 60_000

export interface Mail {
  email: string
  purpose: 'register' | 'login' | 'reset'
  code: string
  sentAt: number
}

export interface User {
  email: string
  passwordHash: string
  creditsUsed: number
}

export class Users {
  /** Codes that were used are gone from it. */
  readonly mail: Mail[] = []
  onMail?: (mail: Mail) => void

  readonly #credits: number
  readonly #byEmail = new Map<string, User>()
  readonly #byToken = new Map<string, User>()
  readonly #byLoginToken = new Map<string, User>()

  constructor(credits: number) {
    this.#credits = credits
  }

  sendCode(email: string, purpose: Mail['purpose']): void {
    if (!/^\S+@\S+$/.test(email)) throw new Refusal(400, 'That is no e-mail address')
    const mail = { email, purpose, code: String(randomInt(100_000, 1_000_000)), sentAt: Date.now() }
    this.mail.push(mail)
    this.onMail?.(mail)
  }

  register(email: string, password: string, code: string) {
    if (this.#byEmail.has(email)) throw new Refusal(409, 'This address is registered already')
    this.#useCode(email, 'register', code)
    return this.openSession(this.#add(email, password))
  }

  /** For tests: the token of a user who is made on the spot. */
  signInAs(email: string, password: string = randomUUID()): string {
    return this.openSession(this.#add(email, password)).token
  }

  /** `name` is the address, or its part before the @. */
  checkPassword(name: string, password: string): User {
    const user = [...this.#byEmail.values()].find(({ email }) => email === name || usernameOf(email) === name)
    if (!user || user.passwordHash !== hashOf(user.email, password))
      throw new Refusal(401, 'Wrong name or password')
    return user
  }

  askForCode(user: User): CodeRequest {
    const loginToken = randomUUID()
    this.#byLoginToken.set(loginToken, user)
    this.sendCode(user.email, 'login')
    return { requireCode: true, loginToken, emailHint: user.email.replace(/(?<=.).*(?=@)/, '***') }
  }

  finishLogin(loginToken: string, code: string) {
    const user = this.#byLoginToken.get(loginToken)
    if (!user) throw new Refusal(401, 'Please sign in again', { code: 'LOGIN_TOKEN_INVALID' })
    this.#useCode(user.email, 'login', code)
    this.#byLoginToken.delete(loginToken)
    return this.openSession(user)
  }

  resetPassword(email: string, code: string, password: string): void {
    this.#useCode(email, 'reset', code)
    const user = this.#byEmail.get(email)
    if (user) user.passwordHash = hashOf(email, password)
  }

  openSession(user: User): { token: string; user: AccountProfile } {
    const token = randomUUID()
    this.#byToken.set(token, user)
    return { token, user: this.profileOf(user) }
  }

  endSession(token: string): void {
    this.#byToken.delete(token)
  }

  userOf(token: string): User {
    const user = this.#byToken.get(token)
    if (!user) throw new Refusal(401, 'Please sign in', { code: token ? 'SESSION_EXPIRED' : 'UNAUTHORIZED' })
    return user
  }

  charge(user: User, credits: number): void {
    if (user.creditsUsed + credits > this.#credits)
      throw new Refusal(402, 'No credits left', { remaining: 0 })
    user.creditsUsed += credits
  }

  profileOf({ email, creditsUsed }: User): AccountProfile {
    const remaining = this.#credits - creditsUsed
    return {
      username: usernameOf(email),
      email,
      plan: 'free',
      questionsUsed: creditsUsed,
      questionsLimit: this.#credits,
      remainingQuestions: remaining,
      extraCredits: 0,
      totalCredits: remaining,
    }
  }

  #add(email: string, password: string): User {
    const user = { email, passwordHash: hashOf(email, password), creditsUsed: 0 }
    this.#byEmail.set(email, user)
    return user
  }

  #useCode(email: string, purpose: Mail['purpose'], code: string): void {
    const mail = this.mail.findLast((sent) => sent.email === email && sent.purpose === purpose)
    if (!mail) throw new Refusal(400, 'Ask for a code first', { code: 'CODE_MISSING' })
    if (Date.now() - mail.sentAt > CODE_LIFE_MS)
      throw new Refusal(400, 'The code has expired', { code: 'CODE_EXPIRED' })
    if (mail.code !== code) throw new Refusal(400, 'The code is wrong', { code: 'CODE_MISMATCH' })
    this.mail.splice(this.mail.indexOf(mail), 1)
  }
}

const usernameOf = (email: string) => email.split('@')[0]
const hashOf = (email: string, password: string) => scryptSync(password, email, 32).toString('hex')
