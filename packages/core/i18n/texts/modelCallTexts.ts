/** How a model call fails. Retries are decided by these words, so they are the same in both languages. */
import type { Texts } from '../lookup.ts'

export const modelCallTexts = {
  'model.stopped': ['已停止。', '已停止。'],
  'model.timedOut': ['AI 响应超时，请重试', 'AI 响应超时，请重试'],
  'model.aborted': ['请求已中止', '请求已中止'],
  'model.noBody': ['No response body', 'No response body'],
  'model.serviceError': ['AI 服务错误: {detail}', 'AI 服务错误: {detail}'],
  'model.httpError': ['AI API error ({status}): {text}', 'AI API error ({status}): {text}'],
} satisfies Texts
