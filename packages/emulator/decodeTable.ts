/**
 * A step of the build. The library finds each instruction by a chain of 99 tests, which is most of its time; this
 * turns the installed version's chain into one switch over a table, with the branches as they are.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'

const BRANCH = /^ {4}(?:else )?if \((.*?)\) \{\n(.*?)^ {4}\}$/gms

/** A plugin for Vite. */
export const decodeTable = () => ({
  name: 'decode-table',
  enforce: 'pre' as const,
  load: (id: string) => (id.endsWith('/emulator/runInstructions.ts') ? fastRunInstructions() : undefined),
})

/** The text of a module that can stand for `runInstructions.ts`. Throws when the library has changed its form. */
export function fastRunInstructions(): string {
  const path = createRequire(import.meta.url).resolve('avr8js/dist/esm/cpu/instruction.js')
  const [preamble, chain = ''] = readFileSync(path, 'utf8').split('export function avrInstruction(cpu) {')
  const branches = [...chain.matchAll(BRANCH)].map(([, test, body = ''], kind) => ({
    test,
    body,
    kind: kind + 1,
  }))
  const rest = chain.replace(BRANCH, '').replace(/\s+/g, ' ').trim()
  if (
    rest !== 'const opcode = cpu.progMem[cpu.pc]; cpu.pc = (cpu.pc + 1) % cpu.progMem.length; cpu.cycles++; }'
  ) {
    throw new Error(`The instructions in ${path} are no longer one chain of tests`)
  }
  const withLocals = (body: string) =>
    body
      .replaceAll('cpu.dataView', '$view')
      .replaceAll('cpu.data[', '$data[')
      .replaceAll('cpu.progMem', '$program')
  return `${preamble}
const kinds = new Uint8Array(0x10000).map((_, opcode) => ${branches.map(({ test, kind }) => `(${test}) ? ${kind} : `).join('')}0)
export function runInstructions(cpu, $count) {
  const { data: $data, dataView: $view, progMem: $program } = cpu
  const $size = $program.length
  while ($count-- > 0) {
    const opcode = $program[cpu.pc]
    switch (kinds[opcode]) {
      ${branches.map(({ body, kind }) => `case ${kind}: {\n${withLocals(body)} break }`).join('\n')}
    }
    const $next = cpu.pc + 1
    cpu.pc = $next >= 0 && $next < $size ? $next : $next % $size
    cpu.cycles++
    const $event = cpu.nextClockEvent
    if (($event !== null && $event.cycles <= cpu.cycles) || cpu.nextInterrupt >= 0) cpu.tick()
  }
}
`
}
