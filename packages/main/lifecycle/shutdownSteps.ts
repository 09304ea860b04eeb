/** What stops, and in which order, after the page has saved. */
import { stopPortPoll } from '../arduino/boards/portPoll.ts'
import { endCliRuns } from '../arduino/cli/runCli.ts'
import { stopAllBackends } from '../backends/backendManager.ts'
import { languageServer } from '../lsp/LanguageServerBridge.ts'
import { cancelRetries } from '../plugins/dependencies.ts'
import { endAllCalls } from '../pluginTools/workbenchCalls.ts'
import { monitorService } from '../serial/MonitorService.ts'
import { serialLogService } from '../serial/SerialLogService.ts'
import { flushConfigSave } from '../settings/store.ts'
import { runSteps, type Step } from './runSteps.ts'

const STEP_LIMIT_MS = 10_000

const shutdownSteps: Step[] = [
  ['语言服务器', () => languageServer.stop()],
  ['插件命令', endAllCalls],
  ['Arduino CLI', endCliRuns],
  ['串口轮询', stopPortPoll],
  ['串口日志', () => serialLogService.stopAll()],
  ['后端 daemon', stopAllBackends],
  ['插件依赖下载', cancelRetries],
  ['串口监视器', () => monitorService.close()],
  ['配置 flush', flushConfigSave],
]

let running: Promise<void> | undefined

/** Runs the shutdown once; every call waits for that one run. */
export function cleanup(): Promise<void> {
  running ??= runSteps(shutdownSteps, STEP_LIMIT_MS, (name, reason) =>
    console.warn(`[Cleanup] ${name} 失败（继续清理其余项）:`, reason),
  )
  return running
}
