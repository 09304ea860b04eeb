/** The settings document, `config.json`. */

export interface AppConfig {
  providers: StoredProvider[]
  activeProvider: string | null
  theme?: string
  language?: string
  /** Every named setting. */
  extra: Record<string, unknown>
}

/** A model service that the user reaches with a key of their own; `type` is its identity. */
export interface StoredProvider {
  type: string
  apiKey: string
  model?: string
  baseURL?: string
  label?: string
}
