/** The requests of the serial monitor's tab. */
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'
import { analyzeCrash, crashReport } from './analyzeCrash.ts'
import { monitorService } from './MonitorService.ts'

export const monitorHandlers = {
  'monitor:open': ({ port, baudRate }) => monitorService.open(port, baudRate),
  'monitor:close': ({ comesBack }) => monitorService.close(comesBack),
  'monitor:send': ({ data }) => monitorService.send(data),

  'monitor:analyzeCrash': ({ lines }) => {
    if (lines.length === 0) return { found: false, text: say('crash.noLines') }
    const matches = analyzeCrash(lines)
    if (matches.length === 0) return { found: false, text: say('crash.none') }
    return { found: true, text: crashReport(say('crash.found', { n: matches.length }), matches) }
  },
} satisfies SomeHandlers
