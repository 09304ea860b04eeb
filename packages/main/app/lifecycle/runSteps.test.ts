import { expect, test } from 'vitest'
import { runSteps } from './runSteps.ts'

test('a step that fails or never ends is reported, and the rest still run', async () => {
  const log: string[] = []
  await runSteps(
    [
      ['failing', () => JSON.parse('{')],
      ['hanging', () => new Promise(() => {})],
      ['last', () => log.push('last ran')],
    ],
    10,
    (name) => log.push(name),
  )
  expect(log).toEqual(['failing', 'hanging', 'last ran'])
})
