import type { Texts } from '../lookup.ts'

/** Why an outside program did not run to its end. */
export const processTexts = {
  notStarted: ['无法启动 {program}：{error}', '{program} could not be started: {error}'],
  noProgram: [
    '找不到程序 {program}。请检查它是否已安装，并且在搜索路径中',
    '{program} was not found. Check that it is installed and on the search path',
  ],
  noFolder: [
    '无法启动 {program}：文件夹 {folder} 不存在',
    '{program} could not be started: there is no folder {folder}',
  ],
  cancelled: ['{program} 已取消', '{program} was cancelled'],
  timedOut: ['{program} 未在 {limit} 毫秒内结束', '{program} did not finish within {limit} ms'],
  silent: ['{program} 已有 {limit} 毫秒没有输出', '{program} printed nothing for {limit} ms'],
  tooMuchOutput: ['{program} 的输出超过 {limit} MB', '{program} printed more than {limit} MB'],
} satisfies Texts
