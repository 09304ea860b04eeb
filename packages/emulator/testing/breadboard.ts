/** Sketches that are really compiled, and circuits written in a line. */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runProcess } from '@larkspan/system/runProcess.ts'

const ARDUINO_CLI = join(import.meta.dirname, '../../../tools/arduino-cli/arduino-cli')

/** Builds a sketch for an AVR board and answers its Intel HEX. */
export async function compileSketch(source: string, board = 'uno'): Promise<string> {
  const home = mkdtempSync(join(tmpdir(), 'larkspan-'))
  try {
    mkdirSync(join(home, 'sketch'))
    writeFileSync(join(home, 'sketch/sketch.ino'), source)
    const env = { PATH: process.env.PATH, HOME: home }
    const args = [
      'compile',
      '-b',
      `arduino:avr:${board}`,
      '--build-path',
      join(home, 'build'),
      join(home, 'sketch'),
    ]
    const run = await runProcess(ARDUINO_CLI, args, { env })
    if (!run.ok || run.stderr.includes('error')) throw new Error(run.ok ? run.stderr : run.error)
    return readFileSync(join(home, 'build/sketch.ino.hex'), 'utf8')
  } finally {
    rmSync(home, { recursive: true, force: true })
  }
}

/**
 * An Uno with parts. A part's id is its kind, perhaps with a tag after "_". Each has its pins with what they are
 * wired to, a board pin unless it holds a colon; words with "=" are attributes: `{ led_a: 'A>13 C>GND color=red' }`.
 */
export function breadboard(parts: Record<string, string>) {
  const entries = Object.entries(parts)
  const pairs = (words: string, sign: string) =>
    words
      .split(' ')
      .map((word) => word.split(sign))
      .filter((pair) => pair.length === 2)
  return {
    version: 1,
    parts: [
      { id: 'uno', type: 'wokwi-arduino-uno', left: 0, top: 0 },
      ...entries.map(([id, words], index) => ({
        id,
        type: `wokwi-${id.split('_')[0]}`,
        left: 320 + (index % 4) * 200,
        top: Math.floor(index / 4) * 160,
        attrs: Object.fromEntries(pairs(words, '=')),
      })),
    ],
    connections: entries.flatMap(([id, words]) =>
      pairs(words, '>').map(([pin, to = '']) => ({
        from: `${id}:${pin}`,
        to: to.includes(':') ? to : `uno:${to.replace('GND', 'GND.1')}`,
      })),
    ),
  }
}
