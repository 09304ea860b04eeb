import { expect, test } from 'vitest'
import { followInstall } from './installPlatform.ts'

test('progress is that of the download, then the share of tools installed', () => {
  const lines: [line: string, percent?: number][] = [
    ['gcc@7 2.1 MiB of 4.6 MiB downloading 45.3%', 45],
    ['esp32:esp32@3.3.0 4.72 MiB / 7.62 MiB   61.96% 00m02s', 61],
    ['gcc@7 downloaded'],
    ['avrdude@6 already downloaded'],
    ['arduino:avr@1.8.6 downloaded'],
    ['ctags@5 already installed'],
    ['gcc@7 installed', 33],
    ['avrdude@6 installed', 67],
    ['Platform arduino:avr@1.8.6 installed', 95],
  ]
  const progressOf = followInstall()
  expect(lines.map(([line]) => progressOf(line))).toEqual(lines.map(([, percent]) => percent))
})
