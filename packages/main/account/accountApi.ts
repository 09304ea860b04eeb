/** One request to the account service. It never throws: a failure is a text for the user, with the service's code. */
import { fieldsOf, firstText, parseJson } from '@larkspan/core/json/jsonFields.ts'
import type { AccountFailure } from '@larkspan/core/types/account.ts'
import manifest from '../../../package.json' with { type: 'json' }
import { accountBase } from '../base/accountBase.ts'
import { say } from '../base/say.ts'

const DEFAULT_TIMEOUT_MS = 15_000

export type AccountApiResult = { ok: true; data: unknown } | ({ ok: false } & AccountFailure)

export interface AccountApiOptions {
  /** POST with a body, else GET. */
  method?: 'GET' | 'POST'
  body?: object
  token?: string
  timeoutMs?: number
}

export async function accountApi(path: string, options: AccountApiOptions = {}): Promise<AccountApiResult> {
  const { body, method = body ? 'POST' : 'GET', token, timeoutMs = DEFAULT_TIMEOUT_MS } = options
  const base = accountBase()
  if (!base) return { ok: false, error: say('account.noService'), code: 'NO_SERVICE' }
  const signal = AbortSignal.timeout(timeoutMs)
  const headers = {
    ...(body && { 'Content-Type': 'application/json' }),
    ...(token && { Authorization: `Bearer ${token}` }),
    'X-App-Version': manifest.version,
    'X-OS': process.platform,
    'X-Client': 'desktop',
  }
  try {
    const response = await fetch(base + path, { method, headers, body: JSON.stringify(body), signal })
    return readAnswer(response, parseJson(await response.text()))
  } catch {
    return { ok: false, error: say(signal.aborted ? 'account.timedOut' : 'account.unreachable') }
  }
}

function readAnswer({ ok, status }: Response, data: unknown): AccountApiResult {
  const { error, code } = fieldsOf(data)
  // Some refusals come with the status 200.
  if (ok && !firstText(error))
    return data === undefined || data === null ? { ok: false, error: say('account.oddAnswer') } : { ok, data }
  return {
    ok: false,
    error: firstText(error, httpStatusMessage(status)),
    ...(typeof code === 'string' && { code }),
  }
}

/** For an answer that gives no reason of its own. */
export function httpStatusMessage(status: number): string {
  if (status === 429) return say('account.tooOften')
  if ([502, 503, 504].includes(status)) return say('account.busy')
  return say(status >= 500 ? 'account.serverError' : 'account.requestFailed')
}
