import { expect, test } from 'vitest'
import { renderWiringSvg } from './renderWiringSvg.ts'

function draw(ids: string[], connections: string[][] = []) {
  const parts = ids.map((id) => ({ id, type: id === 'uno' ? 'wokwi-arduino-uno' : 'wokwi-led' }))
  const drawing = renderWiringSvg(JSON.stringify({ parts, connections }), { language: 'zh-CN' })
  if (!drawing.ok) throw new Error(drawing.error)
  return drawing
}

test('the board comes first, and a wire runs over the boxes between their facing edges', () => {
  const { svg } = draw(['led', 'uno'], [['uno:13', 'led:A', 'Red']])
  const wire = svg.indexOf('d="M 228 141 C 262 141, 258 141, 292 141" fill="none" stroke="#e03131"')
  expect(wire).toBeGreaterThan(svg.lastIndexOf('<rect'))
})

test('pins whose wires leave stand above those whose wires arrive', () => {
  const { svg } = draw(
    ['led', 'uno'],
    [
      ['led:C', 'uno:1'],
      ['uno:9', 'led:A'],
    ],
  )
  expect(svg).toMatch(/y="144.5"[^>]*>9<.*y="162.5"[^>]*>1</s)
})

test('a part without wires is named, and a long legend is cut', () => {
  expect(draw(['led'])).toMatchObject({
    svg: expect.stringMatching(/viewBox="0 0 \d+ 244"/),
    stats: { unconnected: ['led'] },
  })
  const { svg } = draw(['a', 'b'], Array(41).fill(['a:1', 'b']))
  expect(svg.match(/↔/g)).toHaveLength(40)
  expect(svg).toMatch(/\(未命名\).*还有 1 条/s)
})

test('a resistor is drawn with its value', () => {
  const parts = [{ id: 'r1', type: 'wokwi-resistor', attrs: { value: '4.7k' } }]
  expect(renderWiringSvg(JSON.stringify({ parts }))).toMatchObject({
    svg: expect.stringContaining('>4.7kΩ '),
  })
})

test('the sheet is wide enough for its texts', () => {
  const narrow = Number(/width="(\d+)"/.exec(draw(['uno', 'led']).svg)![1])
  const name = 'led'.repeat(40)
  const wide = Number(/width="(\d+)"/.exec(draw(['uno', name], [['uno:13', `${name}:A`]]).svg)![1])
  expect([narrow, wide > name.length * 6]).toEqual([520, true])
})

test('nothing of the document becomes markup', () => {
  const { svg } = draw(
    ['<script>\0', 'b'],
    [
      ['<script>\0:1', 'b:"', '"><script>'],
      ['b:1', 'b:2', 'constructor'],
    ],
  )
  expect(svg).not.toMatch(/<script|\0|function/)
})
