/** The "AI fix" of the compile output. To the page the whole repair is one build, however often it compiles. */
import { dirname } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import type { CompileResult } from '@larkspan/core/types/build.ts'
import { isFolder } from '@larkspan/system/lookAround.ts'
import { sendToPage } from '../../base/events.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'
import { BuildReport } from '../../toolchain/arduino/compile/BuildReport.ts'
import { cancelledBuild, failedBuild } from '../../toolchain/arduino/compile/buildResults.ts'
import { nextCancel } from '../../toolchain/arduino/compile/buildsUnderWay.ts'
import { compileReporting } from '../../toolchain/arduino/compile/compileTool.ts'
import { getCurrentWorkspacePath, validateProjectPath } from '../../workspace/project/trust.ts'
import { getCurrentProvider } from '../models/currentProvider.ts'
import { fixCompileErrors } from './fixCompileErrors.ts'

export const repairHandlers = {
  'compile:aiFix': async ({ projectPath, fqbn, errors }) => {
    const provider = getCurrentProvider()
    if (!provider) throw new Error(say('turn.noProvider'))
    if (!projectPath || !fqbn) return { error: say('repair.incomplete') }
    const projectFolder = validateProjectPath(isFolder(projectPath) ? projectPath : dirname(projectPath))
    const workspacePath = getCurrentWorkspacePath()
    const scope = { workspacePath, projectPath: projectFolder, fqbn, port: '' }
    const signal = nextCancel()
    const context = { scope, signal, trusted: false }

    // Until the first compile the page keeps the result that it has.
    let report: BuildReport | undefined
    let latest: CompileResult | undefined
    async function recompile() {
      report ??= new BuildReport('compile')
      try {
        latest = await compileReporting({}, context, report)
        return latest
      } catch (error) {
        latest = failedBuild(errorText(error))
        throw error
      }
    }
    function onStatus(line: string) {
      if (report) report.output({ type: 'stdout', line })
      else sendToPage('compile:onOutput', { type: 'stdout', line })
    }

    try {
      const repair = { projectFolder, workspacePath, errors, provider, signal, recompile, onStatus }
      const result = await fixCompileErrors(repair)
      return { ...result, cancelled: signal.aborted && !result.fixed }
    } finally {
      if (latest) report?.finish(signal.aborted && !latest.success ? cancelledBuild() : latest)
    }
  },
} satisfies SomeHandlers
