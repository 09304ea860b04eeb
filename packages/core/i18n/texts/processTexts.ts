import type { Texts } from '../lookup.ts'

/** Why an outside program did not run to its end. */
export const processTexts = {
  notStarted: ['无法启动 {program}：{error}', '{program} could not be started: {error}'],
  cancelled: ['{program} 已取消', '{program} was cancelled'],
  timedOut: ['{program} 未在 {limit} 毫秒内结束', '{program} did not finish within {limit} ms'],
  silent: ['{program} 已有 {limit} 毫秒没有输出', '{program} printed nothing for {limit} ms'],
  tooMuchOutput: ['{program} 的输出超过 {limit} MB', '{program} printed more than {limit} MB'],
} satisfies Texts
