/** What the service answers below `/api`, a line for each request. A route's result is sent as JSON. */
import type { IncomingHttpHeaders, ServerResponse } from 'node:http'
import { type Fields, firstText } from '@larkspan/core/json/jsonFields.ts'
import type { HostedProvider, PaymentPlan } from '@larkspan/core/types/account.ts'
import { Refusal } from './Refusal.ts'
import type { Users } from './Users.ts'
import { askOnce, CREDITS_PER_CALL, relayStream, type UpstreamOptions } from './upstream.ts'

const MAX_QUERY_CHARS = 128
const DONE = { success: true }

const MODELS: HostedProvider[] = [
  {
    provider: 'deepseek',
    name: 'DeepSeek',
    availableModels: ['deepseek-flash', 'deepseek-v4-pro'],
    defaultModel: 'deepseek-flash',
    creditRates: { 'deepseek-flash': 1, 'deepseek-v4-pro': 1 },
  },
]

const PLANS: PaymentPlan[] = [
  { id: 'lite', name: 'Lite', label: 'Lite', price: 19 },
  { id: 'pro', name: 'Pro', label: 'Pro', price: 49 },
  { id: 'max', name: 'Max', label: 'Max', price: 129 },
]

export interface ServiceOptions extends UpstreamOptions {
  /** A sign-in needs a mailed code besides the password. */
  secondStep?: boolean
  /** All model services or none: the client hides those that a list leaves out. */
  providers?: object[]
  /** The market's entries. A `downloadUrl` may be a path, such as one of `files`. */
  plugins?: { id: string; downloadUrl?: string; [key: string]: unknown }[]
  search?(query: string): { title: string; url: string; snippet: string }[]
  transcribe?(wav: Buffer, language: string): string | Promise<string>
}

export interface ServiceRequest {
  /** Such as "POST /auth/login". */
  route: string
  headers: IncomingHttpHeaders
  token: string
  bytes: Buffer
  body: Fields
}

type Route = (request: ServiceRequest, response: ServerResponse) => unknown

export function routesOf(users: Users, options: ServiceOptions): Map<string, Route> {
  /** Reads the texts of the body; one that is missing is empty. */
  const form =
    (answer: (field: (name: string) => string) => unknown): Route =>
    ({ body }) =>
      answer((name) => firstText(body[name])) ?? DONE
  const signedIn =
    (route: Route, credits = 0): Route =>
    (request, response) => {
      users.charge(users.userOf(request.token), credits)
      return route(request, response)
    }

  const routes: Record<string, Route> = {
    'POST /auth/send-code': form((field) => users.sendCode(field('email'), 'register')),
    'POST /auth/send-reset-code': form((field) => users.sendCode(field('email'), 'reset')),
    'POST /auth/register': form((field) => users.register(field('email'), field('password'), field('code'))),
    'POST /auth/reset-password': form((field) =>
      users.resetPassword(field('email'), field('code'), field('newPassword')),
    ),
    'POST /auth/login': form((field) => {
      if (field('loginToken')) return users.finishLogin(field('loginToken'), field('code'))
      const user = users.checkPassword(field('username'), field('password'))
      return options.secondStep ? users.askForCode(user) : users.openSession(user)
    }),
    'POST /auth/logout': ({ token }) => {
      users.endSession(token)
      return DONE
    },
    'GET /user/profile': ({ token }) => ({ user: users.profileOf(users.userOf(token)) }),
    'GET /payment/plans': () => ({ personal: PLANS }),

    'GET /ai/providers': () => options.providers ?? [],
    'GET /ai/models': signedIn(() => MODELS),
    'POST /ai/stream': signedIn(
      ({ body }, response) => relayStream(options, body, response),
      CREDITS_PER_CALL,
    ),
    'POST /ai/chat': signedIn(
      async ({ body }) => ({ content: await askOnce(options, body), credits: { used: CREDITS_PER_CALL } }),
      CREDITS_PER_CALL,
    ),
    'POST /ai/search': signedIn(({ body }) => {
      const query = firstText(body.query)
      if (!query || query.length > MAX_QUERY_CHARS)
        throw new Refusal(400, 'Bad query', { code: 'SEARCH_BAD_QUERY' })
      if (!options.search) throw new Refusal(503, 'No search here', { code: 'SEARCH_UNAVAILABLE' })
      return { results: options.search(query).slice(0, Number(body.count) || undefined) }
    }),
    'POST /ai/transcribe': signedIn(async ({ headers, bytes }) => {
      if (headers['content-type'] !== 'audio/wav')
        throw new Refusal(415, 'Send WAV', { code: 'STT_BAD_CONTENT_TYPE' })
      if (bytes.toString('latin1', 0, 4) !== 'RIFF')
        throw new Refusal(400, 'No audio', { code: 'STT_BAD_AUDIO' })
      if (!options.transcribe) throw new Refusal(503, 'No speech here', { code: 'STT_DISABLED' })
      return { text: await options.transcribe(bytes, firstText(headers['x-audio-language'])) }
    }),

    'GET /plugins': ({ headers }) => ({
      plugins: (options.plugins ?? []).map(({ downloadUrl, ...plugin }) => ({
        ...plugin,
        downloadUrl: downloadUrl && new URL(downloadUrl, `http://${headers.host}`).href,
      })),
    }),
  }
  return new Map(Object.entries(routes))
}
