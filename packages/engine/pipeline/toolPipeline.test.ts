import { expect, test } from 'vitest'
import {
  createToolPipeline,
  type PolicyDecision,
  registerToolPolicy,
  type ToolCallContext,
} from './toolPipeline.ts'

const newContext = (): ToolCallContext => ({
  name: 'terminal',
  category: 'execute',
  args: { by: 'model' },
  planApproved: true,
  denialHits: 0,
})
const allow: PolicyDecision = { action: 'allow' }
const confirm = (reason?: string): PolicyDecision => ({ action: 'confirm', reason })
const reject = (reason: string): PolicyDecision => ({ action: 'reject', reason })

test.each<[what: string, verdicts: (PolicyDecision | undefined)[], isVetoed: boolean, PolicyDecision]>([
  ['no opinion allows', [undefined], false, allow],
  ['an allow never loosens', [confirm(), confirm('A'), allow, confirm('B')], false, confirm('A；B')],
  ['a reject wins at once', [confirm('A'), reject('R'), reject('later')], true, reject('R')],
  ['a guard vetoes a confirm', [confirm('A')], true, reject('被安全策略拒绝')],
])('%s', async (_what, verdicts, isVetoed, decision) => {
  const pipeline = createToolPipeline()
  for (const verdict of verdicts) pipeline.registerPre(async () => verdict)
  pipeline.registerGuard(() => ({ reject: isVetoed }))
  expect(await pipeline.decide(newContext())).toEqual(decision)
})

test('the policy nearest to the tool has the last word on its arguments', async () => {
  const pipeline = createToolPipeline()
  const context = newContext()
  const runTool = () => pipeline.execute(context, (args) => `ran for ${args.by}`)
  pipeline.registerPre(() => ({ action: 'allow', args: { by: 'pre' } }))
  await pipeline.decide(context)
  expect(await runTool()).toBe('ran for pre')

  pipeline.registerAround((_context, next) => next({ by: 'outer' }))
  pipeline.registerAround((_context, next) => next({ by: 'inner' }))
  pipeline.registerAround((_context, next) => next())
  pipeline.registerPost(({ effectiveArgs }, result) => `${result}, seen ${effectiveArgs?.by}`)
  expect(await runTool()).toBe('ran for inner, seen inner')
})

test('a global policy holds for the pipelines that were created while it was registered', async () => {
  const before = createToolPipeline()
  const remove = registerToolPolicy('guard', () => ({ reject: true }))
  const during = createToolPipeline()
  remove()
  const decisions = await Promise.all(
    [before, during, createToolPipeline()].map(({ decide }) => decide(newContext())),
  )
  expect(decisions.map(({ action }) => action)).toEqual(['allow', 'reject', 'allow'])
})
