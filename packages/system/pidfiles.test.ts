import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { cleanupStalePids } from './pidfiles.ts'
import { tempFolder } from './testing/tempFolder.ts'

const cases: [what: string, time: () => string, isKilled: boolean][] = [
  ['a leftover daemon is ended', () => `\t${Date.now()}`, true],
  ['a process that has inherited the number is spared', () => `\t${Date.now() - 3_600_000}`, false],
  ['without a time nothing is proved, and nothing ended', () => '', false],
]
for (const [what, time, isKilled] of cases) {
  test(what, async () => {
    const child = spawn('sleep', ['60'])
    const exit = once(child, 'exit')
    const folder = tempFolder({ 'a.pid': `${child.pid}${time()}`, 'garbage.pid': '-1\t1' })
    await cleanupStalePids(folder)
    child.kill('SIGKILL')
    expect((await exit)[1]).toBe(isKilled ? 'SIGTERM' : 'SIGKILL')
    expect(readdirSync(folder)).toEqual([])
  })
}

test('the jobs of a shell that has ended are found by its group', async () => {
  const shell = spawn('sh', ['-c', 'sleep 60 &'], { detached: true })
  await once(shell, 'exit')
  await cleanupStalePids(tempFolder({ 'a.pid': `-${shell.pid}\t${Date.now()}` }))
  await once(shell, 'close') // the job holds the output open
})
