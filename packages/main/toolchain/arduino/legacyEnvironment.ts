/** Earlier versions kept board cores in a folder of their own. Taking them over only ever copies, and replaces nothing. */
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { LegacyEnvironment } from '@larkspan/core/channels/app.ts'
import { asFailure, errorText, type Result } from '@larkspan/core/result.ts'
import { copyDir } from '@larkspan/system/copyDir.ts'
import { isFile, listFolder } from '@larkspan/system/lookAround.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { getArduinoDataDir } from '../plugins/arduinoLocation.ts'
import { replaceWhole } from '../plugins/replaceWhole.ts'
import { reconfigureArduinoCli } from './reconfigureArduinoCli.ts'

const INDEX = 'package_index.json'

export const legacyEnvironmentHandlers = {
  'app:findLegacyEnvironment': legacyEnvNeedsMigration,
  'app:migrateLegacyEnvironment': migrateLegacyEnv,
} satisfies SomeHandlers

const legacyFolder = () =>
  join(process.env.LOCALAPPDATA || join(homedir(), 'AppData', 'Local'), 'PelorandEnv', 'Arduino15')

const pathOf = (folder: string, name: string) =>
  name === INDEX ? join(folder, name) : join(folder, 'packages', name)

function legacyEnvNeedsMigration(): LegacyEnvironment | null {
  const target = getArduinoDataDir()
  const vendors = listFolder(join(legacyFolder(), 'packages')).filter((entry) => entry.isDirectory())
  const all = [...vendors.map(({ name }) => name), ...(isFile(pathOf(legacyFolder(), INDEX)) ? [INDEX] : [])]
  const names = all.filter((name) => !existsSync(pathOf(target, name)))
  return names.length > 0 ? { names, target } : null
}

/** Each arrives whole or not at all: half a vendor would count as present, and never be offered again. */
async function migrateLegacyEnv(): Promise<Result> {
  const { names = [], target = '' } = legacyEnvNeedsMigration() ?? {}
  try {
    for (const name of names)
      await replaceWhole(pathOf(target, name), async (staged) => {
        await copyDir(pathOf(legacyFolder(), name), staged)
        if (existsSync(pathOf(target, name))) throw new Error(`${name} has been installed meanwhile`)
      })
  } catch (error) {
    console.warn('[migrate] 迁移失败（下次启动可重试）:', errorText(error))
    return asFailure(error)
  }
  console.log('[migrate] 旧环境已迁移到官方目录:', names.join(', '))
  if (names.length > 0) reconfigureArduinoCli()
  return { ok: true }
}
