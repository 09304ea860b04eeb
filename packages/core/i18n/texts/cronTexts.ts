import type { Texts } from '../lookup.ts'

/** What is wrong with a cron expression. */
export const cronTexts = {
  'cron.empty': ['cron 表达式为空', 'The cron expression is empty'],
  'cron.seconds': [
    '本方案只支持 5 字段（分 时 日 月 周），不支持秒字段',
    'Cron takes 5 fields (min hour dom month dow); seconds are not supported',
  ],
  'cron.fieldCount': [
    'cron 需要 5 个字段（分 时 日 月 周），实际收到 {count} 个',
    'Cron needs 5 fields (min hour dom month dow), not {count}',
  ],
  'cron.never': [
    '该日/月组合永远不会触发：月份 {months} 里不存在 {days} 日',
    'This would never fire: month {months} has no day {days}',
  ],

  'cron.field': ['{field}字段「{text}」{why}', 'The {field} field “{text}” {why}'],
  'cron.name.minute': ['分钟', 'minute'],
  'cron.name.hour': ['小时', 'hour'],
  'cron.name.dom': ['日', 'day'],
  'cron.name.month': ['月', 'month'],
  'cron.name.dow': ['星期', 'weekday'],
  'cron.emptyItem': ['含空项', 'has an empty item'],
  'cron.badStep': ['的步长「{step}」不是正整数', 'has a step, “{step}”, that is no whole number above 0'],
  'cron.blank': ['(空)', '(empty)'],
  'cron.zeroStep': ['的步长必须 ≥ 1', 'needs a step of at least 1'],
  'cron.unknownValue': ['含无法识别的取值', 'has a value that is not understood'],
  'cron.outOfRange': ['的取值超出 {min}-{max}', 'has a value outside {min}-{max}'],
  'cron.reversed': ['的区间起止颠倒（应写成小-大）', 'has a range that runs backwards (write low-high)'],
} satisfies Texts
