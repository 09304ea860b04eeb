import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { expect, test } from 'vitest'
import { endProcessTree } from './processTree.ts'

test('a program that keeps starting others leaves none behind', async () => {
  const script = 'for i in $(seq 500); do sleep 40 & echo; sleep 0.001; done; wait'
  const child = spawn('sh', ['-c', script])
  await once(child.stdout, 'data')
  endProcessTree(child.pid!)
  // Every descendant holds the output open, so it closes only when the last of them is gone.
  expect(await once(child, 'close')).toEqual([null, 'SIGKILL'])
})
