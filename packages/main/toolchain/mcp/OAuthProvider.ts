/** Our side of the OAuth flow for one server's address, as the protocol's library asks for it. */
import { hash } from 'node:crypto'
import { fieldsOf } from '@larkspan/core/json/jsonFields.ts'
import type { OAuthClientProvider } from '@modelcontextprotocol/sdk/client/auth.js'
import type { OAuthClientInformationFull, OAuthTokens } from '@modelcontextprotocol/sdk/shared/auth.js'
import { desktop } from '../../base/desktop.ts'
import { say } from '../../base/say.ts'
import { getAllExtra, storeUnchecked } from '../../base/settings/store.ts'
import type { AuthFlow } from './authCallbackServer.ts'

/** The library refreshes tokens only for a client that names a redirect address, though it never uses it for that. */
const UNUSED_REDIRECT_URL = 'http://127.0.0.1/callback'

/** Both members are the library's, stored and handed back unchanged. */
interface StoredOAuth {
  clientInformation?: OAuthClientInformationFull
  tokens?: OAuthTokens
}

/** The server wants the user to sign in. */
export class OAuthAuthorizationError extends Error {
  constructor() {
    super(say('mcp.needsAuth'))
  }
}

export const clearStoredOAuth = (serverUrl: string): void => storeUnchecked(oauthKey(serverUrl), null)

/** Without a flow it is silent: it uses and refreshes what is stored, and throws where it would need the user. */
export class OAuthProvider implements OAuthClientProvider {
  readonly #key: string
  readonly #flow?: AuthFlow
  #verifier = ''

  constructor(serverUrl: string, flow?: AuthFlow) {
    this.#key = oauthKey(serverUrl)
    this.#flow = flow
  }

  get redirectUrl(): string {
    return this.#flow?.redirectUrl ?? UNUSED_REDIRECT_URL
  }

  get clientMetadata() {
    return {
      redirect_uris: [this.redirectUrl],
      token_endpoint_auth_method: 'none',
      grant_types: ['authorization_code', 'refresh_token'],
      response_types: ['code'],
      client_name: 'Larkspan',
    }
  }

  clientInformation(): OAuthClientInformationFull | undefined {
    const { clientInformation: stored } = this.#load()
    // Our port is another at each start, and a strict server takes only the address that was registered.
    if (this.#flow) return stored?.redirect_uris?.includes(this.redirectUrl) ? stored : undefined
    if (!stored) throw new OAuthAuthorizationError()
    return stored
  }

  saveClientInformation = (clientInformation: OAuthClientInformationFull) => this.#save({ clientInformation })
  tokens = () => this.#load().tokens
  saveTokens = (tokens: OAuthTokens) => this.#save({ tokens })
  state = () => this.#flow?.state ?? ''
  codeVerifier = () => this.#verifier

  saveCodeVerifier(verifier: string): void {
    this.#verifier = verifier
  }

  async redirectToAuthorization(url: URL): Promise<void> {
    if (!this.#flow) throw new OAuthAuthorizationError()
    // The address is the server's choice; another scheme would open a file or a program.
    if (!/^https?:$/.test(url.protocol)) throw new Error(say('mcp.notHttp'))
    await desktop().openOutside(url.href)
  }

  invalidateCredentials(scope: string): void {
    if (scope === 'verifier') this.#verifier = ''
    if (scope === 'all' || scope === 'client') this.#save({ clientInformation: undefined })
    if (scope === 'all' || scope === 'tokens') this.#save({ tokens: undefined })
  }

  #load(): StoredOAuth {
    return fieldsOf(getAllExtra()[this.#key])
  }

  #save(change: StoredOAuth): void {
    storeUnchecked(this.#key, { ...this.#load(), ...change })
  }
}

function oauthKey(serverUrl: string): string {
  return `mcp.oauth.${hash('sha256', serverUrl)}`
}
