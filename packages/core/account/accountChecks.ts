/** Reads the account service's records. A field of another kind than expected is left out; the record stays. */
import { fields, maybe, number, orElse, type Read, recordOf, soundEntries, text } from '../json/checks.ts'
import type { AccountProfile, HostedProvider, PaymentPlan } from '../types/account.ts'

const ifSound = <T>(inner: Read<T>) => orElse(inner, undefined)
const count = ifSound(number)

export const accountProfile: Read<AccountProfile> = fields({
  username: ifSound(text),
  email: ifSound(text),
  plan: ifSound(text),
  questionsUsed: count,
  questionsLimit: count,
  remainingQuestions: count,
  extraCredits: count,
  totalCredits: count,
  quotaUsed: count,
  quotaTotal: count,
})

export const hostedProvider: Read<HostedProvider> = fields({
  provider: text,
  name: ifSound(text),
  availableModels: maybe(soundEntries(text)),
  defaultModel: ifSound(text),
  creditRates: ifSound(recordOf(number)),
})

export const paymentPlan: Read<PaymentPlan> = fields({
  id: text,
  name: ifSound(text),
  label: ifSound(text),
  price: (value) => count(value) ?? ifSound(text)(value),
})
