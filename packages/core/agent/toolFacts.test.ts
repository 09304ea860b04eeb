import { expect, test } from 'vitest'
import { toolsThat } from './toolFacts.ts'

test('no tool that asks for permission runs beside others, or where nobody could give it', () => {
  const needsNoUser = toolsThat(
    ({ concurrencySafe, unattended }) =>
      concurrencySafe || unattended.includes('research') || unattended.includes('background'),
  )
  const queries = toolsThat(({ category }) => category === 'query')
  expect(needsNoUser.filter((name) => !queries.includes(name))).toEqual([])
})
