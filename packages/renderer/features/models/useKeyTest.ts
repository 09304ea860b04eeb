import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import type { CustomModel } from '@larkspan/core/types/provider.ts'
import { useEffect, useRef, useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { problemOf } from './modelForm.ts'

/** Tries a model against its service. `test` gives true only when it has answered and the form is still there. */
export function useKeyTest() {
  const [isTesting, setTesting] = useState(false)
  const [problem, setProblem] = useState<AppTextKey>()
  const isShown = useRef(true)
  useEffect(
    () => () => {
      isShown.current = false
    },
    [],
  )

  async function test(model: Omit<CustomModel, 'id'>): Promise<boolean> {
    if (isTesting) return false
    let found = problemOf(model)
    setProblem(found)
    if (found) return false
    setTesting(true)
    try {
      const isValid = await bridge.ai.validateKey(model.provider, model.apiKey, model.baseURL, model.model)
      if (!isValid) found = model.apiKey ? 'ai.custom.err.invalidKey' : 'ai.custom.err.noAnswer'
    } catch {
      found = 'ai.custom.err.verifyFailed'
    }
    setTesting(false)
    setProblem(found)
    return !found && isShown.current
  }

  return { isTesting, problem, test, forgetProblem: () => setProblem(undefined) }
}
