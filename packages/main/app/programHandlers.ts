/** Requests about the program itself. */
import { errorText } from '@larkspan/core/result.ts'
import manifest from '../../../package.json' with { type: 'json' }
import { desktop } from '../base/desktop.ts'
import type { SomeHandlers } from '../base/handlerTypes.ts'

export const appHandlers = {
  'app:getVersion': () => manifest.version,

  'app:openExternal': async (url) => {
    if (!/^https?:\/\/\S+$/i.test(url)) return { success: false, error: 'Invalid URL' }
    try {
      await desktop().openOutside(url)
      return { success: true }
    } catch (error) {
      return { success: false, error: errorText(error) }
    }
  },
} satisfies SomeHandlers
