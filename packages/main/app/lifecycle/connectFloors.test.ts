import { toolsThat } from '@larkspan/core/agent/toolFacts.ts'
import { expect, test } from 'vitest'
import { builtInTools } from '../../agent/tools/builtInTools.ts'
import { joinedTools } from '../../base/tools/joinedTools.ts'
import { connectFloors } from './connectFloors.ts'

test('one definition answers to each of the names by which the agent’s tools are known', () => {
  connectFloors()
  const tools = [...builtInTools, ...joinedTools()]
  const names = tools.flatMap(({ name, aliases = [] }) => [name, ...aliases])
  expect(names.toSorted()).toEqual(toolsThat(() => true).toSorted())
})
