import { expect, test } from 'vitest'
import { extractFunctionSignatures, getLanguageForFile } from './projectParser.ts'

test.each([
  ['sketch.INO', 'arduino-cpp'],
  ['main.C', 'c'],
  ['util.HPP', 'cpp'],
  ['logo.svg', 'xml'],
  ['Makefile', 'plaintext'],
  ['md', 'plaintext'],
])('%s is edited as %s', (name, language) => expect(getLanguageForFile(name)).toBe(language))

test('prototypes are made for the functions of the sketch itself', () => {
  const code = [
    'void setup() {}',
    'int add(int a, int b) {}',
    'static void _helper() {}',
    'unsigned long now_ms(void)\n{}',
    'int size() const {}',
    '  int indented() {}',
  ].join('\n')
  expect(extractFunctionSignatures(code)).toEqual([
    'int add(int a, int b);',
    'unsigned long now_ms(void);',
    'int size() const;',
  ])
})
