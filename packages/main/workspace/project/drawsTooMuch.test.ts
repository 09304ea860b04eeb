import { expect, test } from 'vitest'
import { drawsTooMuch } from './drawsTooMuch.ts'

const svg = (...parts: string[]) => `<svg xmlns="http://www.w3.org/2000/svg">${parts.join('')}</svg>`
const tenfold = (part: (id: string) => string) =>
  Array.from({ length: 9 }, (_, level) => `<g id="a${level + 1}">${part(`a${level}`).repeat(10)}</g>`)
const clips = `<style>${Array.from({ length: 9 }, (_, n) => `.y, .a${n} { clip-path: url(#a${n}) }`)}</style>`
const gradient = `<linearGradient id="g">${'<stop/>'.repeat(20)}</linearGradient>`
const link = 'https://a.example/?a=1&amp;b=2'

test.each<[isTooMuch: boolean, what: string, svg: string]>([
  [true, 'groups that each draw the last one ten times', svg(...tenfold((id) => `<use href="#${id}"/>`))],
  [true, 'masks of masks', svg(...tenfold((id) => `<path mask="url(#${id})"/>`))],
  [true, 'patterns of patterns', svg(...tenfold((id) => `<path style="fill: url(&quot;#${id}&quot;)"/>`))],
  [true, 'clips of clips', svg(clips, ...tenfold((id) => `<path class="x ${id}"/>`))],
  [true, 'markers at each point', svg(...tenfold((id) => `<path marker-mid="url(#${id})" d="M0 0L9 9"/>`))],
  [true, 'what a group hands down', svg(...tenfold((id) => `<g fill="url(#${id})"><path/><path/></g>`))],
  [true, 'thousands of moving shapes', svg('<style>@keyframes a {}</style>', '<path/>'.repeat(4000))],
  [true, 'groups in groups without an end', svg('<g>'.repeat(50_000))],
  [true, 'references behind entities', `<!DOCTYPE svg [<!ENTITY a "<use href='#b'/>">]>${svg('&a;')}`],
  [true, 'references in numbers', svg('<g id="&#97;"/>')],
  [false, 'a plot of many marks', svg('<g id="o"><path/></g>', '<use href="#o"/>'.repeat(40_000))],
  [false, 'shapes with a gradient', svg(gradient, '<path fill="url(#g)"/>'.repeat(40_000))],
  [false, 'a circle', svg('<g id="a"><use href="#b"/></g><g id="b"><use href="#a"/></g>')],
  [false, 'a name without an end', svg(`<${'a'.repeat(500_000)}`)],
  [false, 'a link', `<!DOCTYPE svg [<!ENTITY ns "http://a.example/">]>${svg(`<a href="${link}"/>`)}`],
])('%s for %s', (isTooMuch, _, text) => {
  expect(drawsTooMuch(text)).toBe(isTooMuch)
})
