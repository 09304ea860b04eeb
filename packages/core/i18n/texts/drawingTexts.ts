import { type Texts, textLookup } from '../lookup.ts'

/** The words of the wiring drawing. */
export const drawingTexts = {
  noParts: ['diagram.json 里没有元件', 'diagram.json has no parts'],
  title: ['{title} · 接线图', '{title} · Wiring'],
  untitled: ['电路接线图', 'Circuit'],
  counts: ['{parts} 个元件 · {connections} 条连接', 'Parts: {parts} · connections: {connections}'],
  schematic: [
    '由 diagram.json 自动生成。引脚位置为示意排版，实际接线以元件丝印与电路图为准。',
    'Drawn from diagram.json. Pin positions are schematic: go by the print on the parts and by the circuit diagram.',
  ],
  unconnected: ['未接线元件：{ids}', 'Parts without a wire: {ids}'],
  unnamed: ['(未命名)', '(unnamed)'],
  colored: ['{wire}（{color}）', '{wire} ({color})'],
  more: ['…还有 {n} 条，见 diagram.json', '… {n} more in diagram.json'],
  none: ['（这张图里还没有任何连接）', '(This circuit has no connections yet)'],
  connections: ['连接清单', 'Connections'],
} satisfies Texts

export const tDrawing = textLookup(drawingTexts)
