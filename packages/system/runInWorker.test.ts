import { expect, test } from 'vitest'
import { runInWorker } from './runInWorker.ts'

const run = (code: string, timeoutMs = 55_000, signal = new AbortController().signal) =>
  runInWorker(new URL(`data:text/javascript,${encodeURIComponent(code)}`), 0, { signal, timeoutMs })

test.each([
  ['throws', 'throw new Error("damaged")', 'damaged'],
  ['ends without a word', '', 'without an answer'],
  ['fills the heap', 'for (const all = []; ; ) all.push(new Array(1e6).fill(0.5))', 'memory'],
  ['fills buffers', 'globalThis.big = new Uint8Array(2 ** 30); for (;;);', '512 MB'],
])('a script that %s fails alone', (_what, code, reason) => expect(run(code)).rejects.toThrow(reason))

test('a script that never ends is given up at its limit, and on a Stop', async () => {
  await expect(run('for (;;);', 50)).rejects.toThrow('No result')
  const stop = new AbortController()
  const running = run('for (;;);', undefined, stop.signal)
  stop.abort(new Error('stopped'))
  await expect(running).rejects.toThrow('stopped')
})

test('an answer given with the last breath counts', async () => {
  const code =
    'import { parentPort } from "node:worker_threads"; parentPort.postMessage("done"); process.exit()'
  for (let round = 0; round < 20; round++) expect(await run(code)).toBe('done')
})
