/** Why a turn did not finish, as its card says it. */
import { cutText } from '@larkspan/core/text/cutText.ts'
import { t } from '../../../base/i18n/text.ts'

export interface TurnError {
  kind: 'auth' | 'quota' | 'model' | 'network' | 'unknown'
  message: string
}

const MAX_MESSAGE_CHARS = 500

/** The account service refuses a user without credits with the status of a wrong key. */
const NO_CREDITS = /积分/

/** The first that fits counts. */
const KINDS: [kind: TurnError['kind'], statuses: number[], words: RegExp][] = [
  ['quota', [], NO_CREDITS],
  ['auth', [401, 403], /401|403|unauthor|forbidden|登录|认证|凭证|token\s*(过期|失效|无效|invalid|expired)/i],
  ['quota', [402, 429], /402|429|余额|额度|配额|rate\s*limit|too\s*many\s*requests|insufficient/i],
  ['model', [404], /no\s+model|model\s*(not|missing|invalid)|provider|模型/i],
  ['network', [], /network|fetch|timed?\s*out|ECONN|ENOTFOUND|EAI_AGAIN|socket|连接|网络|断流|中断|abort/i],
]

/** `status` is that of the refused request, if there was one. */
export function turnErrorOf(text: string, status = 0): TurnError {
  const message = text
    .trim()
    .replace(/^(error|错误)\s*[:：]/i, '')
    .replace(/\s+/g, ' ')
    .trim()
  const [kind] = KINDS.find(([, statuses, words]) => statuses.includes(status) || words.test(text)) ?? [
    'unknown',
  ]
  if (message.length > MAX_MESSAGE_CHARS) return { kind, message: `${cutText(message, MAX_MESSAGE_CHARS)}…` }
  return { kind, message: message || t('ai.model.unknownError') }
}
