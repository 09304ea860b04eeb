/** What stops, and in which order, after the page has saved; and whether that would interrupt an agent. */

import { isActive } from '@larkspan/core/unattended/agentRun.ts'
import { fileChangeTracker } from '@larkspan/engine/changes/FileChangeTracker.ts'
import { killAllBackgroundProcesses } from '@larkspan/engine/commands/backgroundProcesses.ts'
import { closeSessionStore } from '@larkspan/engine/sessions/sessionStore.ts'
import { cancelPendingRun, isUserTurnRunning } from '../../agent/chat/withSessionTurn.ts'
import { stopIndexer } from '../../agent/indexer/indexer.ts'
import { saveUnsaved } from '../../agent/sessions/chatSessions.ts'
import { flushConfigSave } from '../../base/settings/store.ts'
import { stopGitService } from '../../git/gitService.ts'
import { stopPortPoll } from '../../toolchain/arduino/boards/portPoll.ts'
import { endCliRuns } from '../../toolchain/arduino/cli/runCli.ts'
import { untilBoardIsWritten } from '../../toolchain/arduino/compile/uploadFirmware.ts'
import { refuseBackendStarts, stopAllBackends } from '../../toolchain/backends/backendManager.ts'
import { languageServer } from '../../toolchain/lsp/LanguageServerBridge.ts'
import { mcpManager } from '../../toolchain/mcp/mcpManager.ts'
import { mqttManager } from '../../toolchain/mqtt/mqttManager.ts'
import { cancelRetries } from '../../toolchain/plugins/dependencies.ts'
import { endAllCalls } from '../../toolchain/pluginTools/workbenchCalls.ts'
import { monitorService } from '../../toolchain/serial/MonitorService.ts'
import { serialLogService } from '../../toolchain/serial/SerialLogService.ts'
import { stdioBridge } from '../../toolchain/stdioBackends/stdioBridge.ts'
import { interruptBackgroundRuns, listAgentRuns } from '../../unattended/background/backgroundRuns.ts'
import { currentScheduler, stopScheduledTasks } from '../../unattended/schedule/scheduleService.ts'
import { stopWatchingSkills } from '../../workspace/skills/watchUserSkills.ts'
import { ptyKill } from '../../workspace/terminal/pty.ts'
import { updater } from '../updates/Updater.ts'
import { destroyAppTray } from '../window/appTray.ts'
import { runSteps, type Step } from './runSteps.ts'

const STEP_LIMIT_MS = 10_000
/** Less than a later start waits for this process to end. */
const UPLOAD_LIMIT_MS = 40_000

/** What works by itself ends first, while the services that it uses still answer. */
const runs: Step[] = [
  ['不再启动后端', refuseBackendStarts],
  ['定时任务（中止在途回合 + 关调度库）', stopScheduledTasks],
  ['AI 回合', cancelPendingRun],
  ['撤销与重做', () => fileChangeTracker.untilStill()],
  ['后台智能体', interruptBackgroundRuns],
  ['托盘', destroyAppTray],
]

/** They know nothing of each other, so all end at once. */
const services: Step[] = [
  ['语言服务器', () => languageServer.stop()],
  ['Agent 后台进程', killAllBackgroundProcesses],
  ['插件命令', endAllCalls],
  ['Arduino CLI', endCliRuns],
  ['PTY', ptyKill],
  ['更新', () => updater.stop()],
  ['技能目录监视', stopWatchingSkills],
  ['串口轮询', stopPortPoll],
  ['串口日志', () => serialLogService.stopAll()],
  ['MCP', mcpManager.stop],
  ['MQTT', mqttManager.disconnectAll],
  ['插件 stdio 后端', stdioBridge.stopAll],
  ['后端 daemon', stopAllBackends],
  ['插件依赖下载', cancelRetries],
  ['串口监视器', () => monitorService.close()],
  ['Git', stopGitService],
]

/** What the others may have written to until their end. */
const stores: Step[] = [
  ['未能保存的会话', saveUnsaved],
  ['会话存储', closeSessionStore],
  ['indexer worker', stopIndexer],
  ['配置 flush', flushConfigSave],
]

export const isAgentAtWork = (): boolean =>
  isUserTurnRunning() || listAgentRuns().some(isActive) || !!currentScheduler()?.running

let running: Promise<void> | undefined

/** Runs the shutdown once; every call waits for that one run. */
export function cleanup(): Promise<void> {
  running ??= run(runs)
    .then(() => run([['上传', untilBoardIsWritten]], UPLOAD_LIMIT_MS))
    .then(() => Promise.all(services.map((step) => run([step]))))
    .then(() => run(stores))
  return running
}

const run = (steps: readonly Step[], limitMs = STEP_LIMIT_MS) =>
  runSteps(steps, limitMs, (name, reason) =>
    console.warn(`[Cleanup] ${name} 失败（继续清理其余项）:`, reason),
  )
