/** Who answers: the account that is signed in, and the models on offer. The user's own models are in `preferences`. */
import type { AccountProfile } from '@larkspan/core/types/account.ts'
import type { ProviderEntry } from '@larkspan/core/types/provider.ts'
import { makeStore } from '../../base/kit/makeStore.ts'

/** A model that the account service hosts. */
export interface AccountModel {
  id: string
  provider: string
  model: string
  label: string
  creditRate?: number
}

interface AccessState {
  /** Without one, nothing of the account is offered. */
  hasAccountService: boolean
  /** The sign-in screen stands in the chat's place. */
  signInOpen: boolean
  /** Null while nobody is signed in. */
  accountUser: AccountProfile | null
  builtInModels: AccountModel[]
  providers: ProviderEntry[]
  /** The last of the user's own models whose service has asked for a key in vain. */
  keylessId?: string
  /** The system's key store keeps the saved ones from this run, which has defaults in their place. */
  areSettingsLocked: boolean
}

export const accessStore = makeStore<AccessState>(() => ({
  hasAccountService: false,
  signInOpen: false,
  accountUser: null,
  builtInModels: [],
  providers: [],
  areSettingsLocked: false,
}))
