/** The only domains that a scheduled run may reach. Each allows its subdomains too. */
import { normalizeDomains } from '@larkspan/core/schedule/taskRules.ts'
import { getExtra } from '../../base/settings/store.ts'
import { packageRegistries } from './packageRegistries.ts'

const BUILT_IN = [
  ...['github.com', 'raw.githubusercontent.com', 'api.github.com', 'gitee.com'],
  ...['downloads.arduino.cc', 'content.arduino.cc', 'docs.arduino.cc'],
  ...['developer.espressif.com', 'docs.espressif.com', 'platformio.org'],
]

/** The user's list, else the built-in one with the registries of their packages: never empty, which would allow everything. */
export function egressResolved(): { list: string[]; custom: boolean } {
  const own = normalizeDomains(getExtra('scheduleEgressAllow'))
  return own.length > 0
    ? { list: own, custom: true }
    : { list: [...BUILT_IN, ...packageRegistries()], custom: false }
}
