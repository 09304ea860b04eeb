import { expect, test, vi } from 'vitest'
import { setExtra } from '../../base/settings/store.ts'
import { freshProfile } from '../../toolchain/plugins/testing/freshProfile.ts'
import type { ModelCall, TurnModel } from './TurnModel.ts'
import { translateTaskToSymbols } from './translateTaskToSymbols.ts'

test.each(['local', 'account'] as const)(
  'an %s model is asked only where the user wants it',
  async (execPath) => {
    freshProfile()
    const call = vi.fn(async (_: ModelCall) => ({ content: 'pump, fan' }))
    const model: TurnModel = { execPath, type: execPath, label: 'm', call }
    const ask = (task = '让水泵转起来') =>
      translateTaskToSymbols(model, task, { signal: new AbortController().signal })
    setExtra('symbolTranslate', false)
    expect(await ask()).toEqual([])
    expect(call).not.toHaveBeenCalled()
    setExtra('symbolTranslate', true)
    expect(await ask()).toEqual(['pump', 'fan'])

    const log = '温度正常\n'.repeat(10_000)
    for (const question of ['风扇为什么停了？', '水泵呢？']) {
      await ask(log + question)
      const sent = call.mock.lastCall?.[0].messages.at(-1)?.content ?? ''
      expect([sent.endsWith(question), sent.length < 5000]).toEqual([true, true])
    }
  },
)
