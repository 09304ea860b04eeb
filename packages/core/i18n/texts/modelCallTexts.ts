/** How a model call fails. Retries and the kind of the chat's error card go by these words, in either language. */
import type { Texts } from '../lookup.ts'

export const modelCallTexts = {
  'model.stopped': ['已停止。', 'Stopped.'],
  'model.timedOut': ['AI 响应超时，请重试', 'The AI timed out. Please try again.'],
  'model.aborted': ['请求已中止', 'The request was aborted'],
  'model.noBody': ['No response body', 'No response body'],
  'model.serviceError': ['AI 服务错误: {detail}', 'AI service error: {detail}'],
  'model.httpError': ['AI API error ({status}): {text}', 'AI API error ({status}): {text}'],
} satisfies Texts
