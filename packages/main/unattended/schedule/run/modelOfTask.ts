import { createAIProvider } from '@larkspan/ai/createAIProvider.ts'
import type { Result } from '@larkspan/core/result.ts'
import type { ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { getCurrentProvider } from '../../../agent/models/currentProvider.ts'
import { hostedModel, ownKeyModel, type TurnModel } from '../../../agent/models/TurnModel.ts'
import { say } from '../../../base/say.ts'
import { getExtra } from '../../../base/settings/store.ts'

/** The model that was chosen for the task. One of the user's own that is gone gives way to the current one. */
export function modelOfTask({ execPath, account, model }: ScheduledTask): Result<{ model: TurnModel }> {
  if (execPath === 'account') {
    const [, provider = model, name = model] = /^([^-]+)-(.+)$/.exec(model) ?? []
    return { ok: true, model: hostedModel(provider, name, account) }
  }

  // The editor stores a model's id, the agent's tool its name.
  const models = getExtra('customModels')
  const own = models.find(({ id }) => id === model) ?? models.find((custom) => custom.model === model)
  const provider = own ? createAIProvider({ ...own, type: own.provider }) : getCurrentProvider()
  return provider
    ? { ok: true, model: ownKeyModel(provider) }
    : { ok: false, error: say('schedule.run.noOwnModel') }
}
