/** What the page says when it has no core process. */
import type { Texts } from '../lookup.ts'

export const connectionTexts = {
  'connection.displaced': ['Larkspan 已在另一个页面中打开。', 'Larkspan is now open in another page.'],
  'connection.otherPageUnsaved': [
    '另一个页面有无法保存的修改，因此它仍保持打开。请先在那里保存。',
    'Another page has edits that could not be saved, so it stays open. Save them there first.',
  ],
  'connection.ended': ['Larkspan 已退出，可以关闭此页面。', 'Larkspan has quit. You can close this page.'],
  'connection.refused': [
    '此地址已失效。请先复制未保存的文字，再次运行 npm start 可获得新地址。',
    'This address no longer works. Copy your unsaved text first, then run npm start again to get a new one.',
  ],
  'connection.lost': [
    '与 Larkspan 的连接已断开，正在重试。恢复之前无法保存。',
    'The connection to Larkspan was lost. Trying again; nothing can be saved until it is back.',
  ],
  'connection.interrupted': ['与 Larkspan 的连接已断开', 'The connection to Larkspan was interrupted'],
  'connection.useHere': ['在此处使用', 'Use it here'],
} satisfies Texts
