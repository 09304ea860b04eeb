/** Takes over what earlier versions left: their folder of plugins, and their preset skills. */
import { existsSync, mkdirSync, renameSync, rmdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import { listNames } from '@larkspan/system/lookAround.ts'
import { removeEntries } from './contributions.ts'
import { pluginsFolder } from './folders.ts'

/** Must run before the registry is first read. A failure is only logged. */
export function cleanupLegacy(): void {
  try {
    removeEntries('skills', 'preset_')
    moveLegacyFolder(join(homedir(), '.pelorand', 'plugins'), pluginsFolder())
  } catch (error) {
    console.warn('[Plugins] 历史清理失败:', errorText(error))
  }
}

function moveLegacyFolder(legacy: string, current: string): void {
  if (!existsSync(legacy)) return
  if (listNames(current).length > 0) {
    console.warn(`[Plugins] 新插件目录已有内容，跳过迁移（${legacy} 保留）`)
    return
  }
  mkdirSync(dirname(current), { recursive: true })
  if (existsSync(current)) rmdirSync(current) // Windows renames nothing onto a folder, even an empty one
  renameSync(legacy, current)
  console.log(`[Plugins] 迁移：插件目录 ${legacy} → ${current}`)
  if (listNames(dirname(legacy)).length === 0) rmdirSync(dirname(legacy))
}
