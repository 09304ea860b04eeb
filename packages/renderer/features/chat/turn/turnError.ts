/** Why a turn did not finish, as its card says it. */
import { readableFailure } from '@larkspan/core/agent/readableFailure.ts'
import { BARE_NETWORK_FAILURE } from '@larkspan/core/result.ts'
import { cutWithEllipsis } from '@larkspan/core/text/cutText.ts'
import type { RunResult } from '@larkspan/core/types/agentRun.ts'
import { t } from '../../../base/i18n/text.ts'
import { activeModel, isCustomModel } from '../../modelAccess/models.ts'

export interface TurnError {
  kind: 'auth' | 'quota' | 'model' | 'network' | 'unknown'
  message: string
  /** The model that has no key, where its service wants one. */
  keylessId?: string
}

const MAX_MESSAGE_CHARS = 500

/** The account service refuses a user without credits with the status of a wrong key. */
const NO_CREDITS = /积分|insufficient credits/i

/** The first that fits counts. */
const KINDS: [kind: TurnError['kind'], statuses: number[], words: RegExp][] = [
  ['quota', [], NO_CREDITS],
  [
    'auth',
    [401, 403],
    /\b40[13]\b|unauthor|forbidden|登录|认证|凭证|token\s*(过期|失效|无效|invalid|expired)/i,
  ],
  ['quota', [402, 429], /\b(402|429)\b|余额|额度|配额|rate\s*limit|too\s*many\s*requests|insufficient/i],
  ['model', [404], /no\s+model|model\s*(not|missing|invalid|refused)|provider|模型/i],
  [
    'network',
    [],
    /network|fetch|timed?\s*out|ECONN|ENOTFOUND|EAI_AGAIN|socket|terminated|interrupted|连接|网络|断流|中断|中止|超时|abort/i,
  ],
]

/** Nothing for a turn that ended in any other way than by a failure. */
export function turnErrorOf({ outcome, isTooLong, content, status = 0 }: RunResult): TurnError | undefined {
  if (isTooLong) return { kind: 'model', message: t('ai.error.tooLong') }
  if (outcome === 'cut-off') return { kind: 'network', message: t('ai.error.cutOff') }
  if (outcome !== 'failed') return undefined
  const [kind] = KINDS.find(([, statuses, words]) => statuses.includes(status) || words.test(content)) ?? [
    'unknown',
  ]
  const model = activeModel()
  // The service takes a missing key for a wrong one.
  if (status === 401 && model && isCustomModel(model) && !model.apiKey)
    return { kind, message: t('ai.error.noKey'), keylessId: model.id }
  const message = readableFailure(content)
  if (BARE_NETWORK_FAILURE.test(message)) return { kind, message: t('ai.error.noConnection') }
  return { kind, message: cutWithEllipsis(message, MAX_MESSAGE_CHARS) || t('ai.model.unknownError') }
}
