import { expect, test } from 'vitest'
import { drawsTooMuch } from './drawsTooMuch.ts'

const svg = (...parts: string[]) => `<svg xmlns="http://www.w3.org/2000/svg">${parts.join('')}</svg>`
const tenfold = (part: (id: string) => string) =>
  Array.from({ length: 9 }, (_, level) => `<g id="a${level + 1}">${part(`a${level}`).repeat(10)}</g>`)
const link = 'https://a.example/?a=1&amp;b=2'

test.each<[isTooMuch: boolean, what: string, svg: string]>([
  [true, 'groups that each draw the last one ten times', svg(...tenfold((id) => `<use href="#${id}"/>`))],
  [true, 'masks of masks', svg(...tenfold((id) => `<path mask="url(#${id})"/>`))],
  [true, 'references behind entities', `<!DOCTYPE svg [<!ENTITY a "<use href='#b'/>">]>${svg('&a;')}`],
  [true, 'references in numbers', svg('<g id="&#97;"/>')],
  [false, 'a plot of many marks', svg('<g id="o"><path/></g>', '<use href="#o"/>'.repeat(40_000))],
  [false, 'a circle', svg('<g id="a"><use href="#b"/></g><g id="b"><use href="#a"/></g>')],
  [false, 'a link', `<!DOCTYPE svg [<!ENTITY ns "http://a.example/">]>${svg(`<a href="${link}"/>`)}`],
])('%s for %s', (isTooMuch, _, text) => {
  expect(drawsTooMuch(text)).toBe(isTooMuch)
})
