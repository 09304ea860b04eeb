import { expect, test } from 'vitest'
import { fuzzyLocate } from './fuzzyLocate.ts'

const text = '// 😀\nvoid loop() {\n    print("a-b");\n}'
const cases: [what: string, needle: string, actual: string | undefined][] = [
  ['trailing blanks', 'void loop() {  ', 'void loop() {'],
  ['another indentation', '{\n\tprint("a-b");\n}', '{\n    print("a-b");\n}'],
  ['typographic quotes and dashes', 'print(“a—b”);', 'print("a-b");'],
  ['pasted line numbers', ' 2→void loop() {\n 3→    print', 'void loop() {\n    print'],
  ['a changed word', 'void setup() {', undefined],
  ['only blanks', '\n ', undefined],
]
for (const [what, needle, actual] of cases) {
  test(`a needle with ${what}`, () => expect(fuzzyLocate(text, needle)?.actual).toBe(actual))
}
