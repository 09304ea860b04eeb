/** Builds the ready-made firmware of a new product from its sketch. Run it after changing that, and commit both. */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { root } from './places.mjs'
import { runNode } from './setup.mjs'

const starter = join(root, 'packages/main/product/starter')
const build = mkdtempSync(join(tmpdir(), 'larkspan-starter-'))
try {
  const compile = ['compile', '-b', 'arduino:avr:uno', '--build-path', build, join(starter, 'firmware')]
  if (runNode(['tools/arduino-cli/main.ts', ...compile]) !== 0)
    throw new Error('The starter sketch does not compile')
  const records = readFileSync(join(build, 'firmware.ino.hex'), 'utf8').trim().split(/\r?\n/)
  writeFileSync(join(starter, 'firmware.ino.hex'), records.join('\n'))
} finally {
  rmSync(build, { recursive: true, force: true })
}
