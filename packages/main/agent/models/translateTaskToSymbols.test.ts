import { expect, test, vi } from 'vitest'
import { setExtra } from '../../base/settings/store.ts'
import { freshProfile } from '../../toolchain/plugins/testing/freshProfile.ts'
import type { TurnModel } from './TurnModel.ts'
import { translateTaskToSymbols } from './translateTaskToSymbols.ts'

test.each(['local', 'account'] as const)(
  'an %s model is asked only where the user wants it',
  async (execPath) => {
    freshProfile()
    const call = vi.fn(async () => ({ content: 'pump, fan' }))
    const model: TurnModel = { execPath, type: execPath, label: 'm', call }
    const ask = () => translateTaskToSymbols(model, '让水泵转起来', { signal: new AbortController().signal })
    setExtra('symbolTranslate', false)
    expect(await ask()).toEqual([])
    expect(call).not.toHaveBeenCalled()
    setExtra('symbolTranslate', true)
    expect(await ask()).toEqual(['pump', 'fan'])
  },
)
