/** Runs what a plugin has bound to a capability, a command or a device panel, whatever its transport. */

import { isFailedToolResultText } from '@larkspan/core/agent/toolResultFailure.ts'
import { devicePanelOf } from '@larkspan/core/plugins/devicePanelOf.ts'
import type { Result } from '@larkspan/core/result.ts'
import { cutTextFromEnd } from '@larkspan/core/text/cutText.ts'
import type { CapabilityResult, CompileResult } from '@larkspan/core/types/build.ts'
import { type CapabilityBinding, type CliBlock, TOOL_TRANSPORTS } from '@larkspan/core/types/plugin.ts'
import { unlessAborted } from '@larkspan/system/unlessAborted.ts'
import { sendToPage, whenPageListens } from '../../base/events.ts'
import { say } from '../../base/say.ts'
import { type MethodAnswer, type ToolArgs, type ToolContext, textArg } from '../../base/tools/toolContext.ts'
import { openPty, ptyKill } from '../../workspace/terminal/pty.ts'
import { REPEATED_OUTPUT_LENGTH } from '../arduino/compile/BuildReport.ts'
import { noteNamedSources } from '../arduino/compile/namedSources.ts'
import { bothEnds } from '../arduino/compile/OutputEnds.ts'
import { findUnresolved } from '../plugins/expandPlaceholders.ts'
import { pluginManager } from '../plugins/manager.ts'
import { placeholderValues } from '../plugins/placeholderValues.ts'
import { isLent } from '../serial/portLoans.ts'
import { serialLogService } from '../serial/SerialLogService.ts'
import { withSerialPause } from '../serial/withSerialPause.ts'
import { callTransport } from './callTransport.ts'
import { prepareCommand, runCliSteps } from './cliDriver.ts'
import { describeCliRun } from './describeCliRun.ts'
import { findInternalMethod } from './internalServices.ts'
import { isUpload, judgeRun, operationOf } from './judgeBuild.ts'
import { BUILD_OUTPUT_CHANNEL, streamLines } from './streamLines.ts'

export interface BindingCall {
  pluginId: string
  /** The capability or command; by it the answer is judged, and a streamed run is a compile or an upload. */
  name: string
  /** What the agent calls it; then its answer is judged by this name. */
  agentName?: string
  /** How a refusal names the binding. */
  label: string
  args: ToolArgs
  context: ToolContext
}

/** With `error`, nothing ran. With `text` the binding ran, and `ok` tells whether it succeeded. */
export type BindingResult = CapabilityResult & {
  /** Of a command line: its standard output, whole and bare. */
  stdout?: string
}

export const refusal = (...message: Parameters<typeof say>): CapabilityResult => ({
  ok: false,
  error: say(...message),
})

export async function runBinding(binding: CapabilityBinding, call: BindingCall): Promise<BindingResult> {
  if (binding.transport === 'cli') return runCommandLines(binding, call)
  if (binding.transport === 'internal') {
    const { service, method } = binding
    const run = findInternalMethod(service, method)
    if (!run) return refusal('pluginTools.unknownService', { service, method })
    return judge(await run(call.args, call.context), call)
  }
  if (!TOOL_TRANSPORTS.includes(binding.transport))
    return refusal('pluginTools.unknownTransport', { label: call.label })
  return judge(await callTransport(call.pluginId, binding, call.args, call.context), call)
}

async function runCommandLines(block: CliBlock, call: BindingCall): Promise<BindingResult> {
  if (block.pty) return runInTerminal(block, call)
  const { pluginId, name, args, context } = call
  const channel = block.streamChannel ?? (block.stream ? BUILD_OUTPUT_CHANNEL : undefined)
  const stream = channel ? streamLines(channel, context.build) : undefined
  const runSteps = () =>
    runCliSteps(block, {
      workspacePath: context.scope.workspacePath,
      values: placeholderValues(pluginId, args, context.scope),
      signal: context.signal,
      onStream: stream?.send,
      onErrorOutput: stream?.sendErrors,
    })
  const port = textArg(args.port) || context.scope.port
  const run = await (block.pauseSerialPort ? withSerialPause(port, runSteps) : runSteps())
  const text = describeCliRun(run, block, pluginId)
  const build = judgeRun(run, operationOf(name), context.signal.aborted)
  if (build.success && isUpload(name)) serialLogService.noteUpload(port)
  noteNamedSources(build.errors)
  if (stream) {
    const output = cutTextFromEnd(build.outputLines.join('\n'), REPEATED_OUTPUT_LENGTH)
    stream.end(build.success)
    const ending = { ...context.build, ...build, outputLines: output.split('\n') }
    void whenPageListens(() => sendToPage('compile:onComplete', ending))
  }
  const result = answerOf(text, {
    ...build,
    // The page has heard a stream as it came.
    outputLines: stream ? [] : build.outputLines.map(bothEnds),
  })
  if ('error' in run) return result
  const { stdout, output } = run
  return stream ? { ...result, stdout } : { ...result, stdout, output }
}

/** The last one; there is only one terminal. */
let compileInTerminal: { buildId: string; exitCode: Promise<number> } | undefined

/** The exit code of this build's compile, if that runs in the terminal, else 0. Rejects once the call is aborted. */
export async function untilCompiled({ build, signal }: ToolContext): Promise<number> {
  const isMine = compileInTerminal?.buildId === build.buildId
  return isMine ? unlessAborted(compileInTerminal!.exitCode, signal) : 0
}

/** Answers at once; what the program prints is for the user to read. */
async function runInTerminal(
  block: CliBlock,
  { pluginId, name, args, context }: BindingCall,
): Promise<BindingResult> {
  const { workspacePath } = context.scope
  const command = prepareCommand(block, {
    workspacePath,
    values: placeholderValues(pluginId, args, context.scope),
  })
  if ('error' in command) return { ok: false, text: command.error }
  const argv = [command.program, ...command.args]
  const { promise: exitCode, resolve: onExit } = Promise.withResolvers<number>()
  const open = () => openPty(argv, { ...command, onExit })
  const port = isUpload(name) || block.pauseSerialPort ? textArg(args.port) || context.scope.port : ''
  const opened = await (port ? whileHolding(port, open, exitCode) : open())
  if (!opened.ok) return refusal('pluginTools.terminalFailed', { error: opened.error })
  if (isUpload(name)) void exitCode.then((code) => code === 0 && serialLogService.noteUpload(port))
  if (name === 'compile') compileInTerminal = { buildId: context.build.buildId, exitCode }
  sendToPage('pty:onToolStarted')
  return { ok: true, inTerminal: true, text: say('cli.inTerminal', { command: argv.join(' ') }) }
}

/** Answers once the program has begun, and gives the port back when it has ended. */
async function whileHolding(
  port: string,
  open: () => Promise<Result>,
  end: Promise<unknown>,
): Promise<Result> {
  // The program that has the port may be the one in the terminal, which this one replaces.
  if (isLent(port)) await ptyKill()
  return new Promise((resolve, reject) => {
    withSerialPause(port, async () => {
      const opened = await open()
      resolve(opened)
      if (opened.ok) await end
    }).catch(reject)
  })
}

/** Who did the work says how it ended; else its words tell. */
function judge(answer: MethodAnswer, { name, agentName = name, context }: BindingCall): CapabilityResult {
  const { text, failed, build } = typeof answer === 'string' ? { text: answer } : answer
  if (build) return answerOf(text, build)
  if (context.signal.aborted) return { ok: false, text, cancelled: true }
  return { ok: !(failed ?? isFailedToolResultText(text, agentName)), text }
}

const answerOf = (text: string, build: CompileResult): CapabilityResult => ({
  ok: build.success,
  text,
  build,
  ...(build.cancelled && { cancelled: true }),
})

/** For a binding in the flat form, whose single command is refused before it runs when a value is missing. */
export async function runFlatBinding(binding: CapabilityBinding, call: BindingCall): Promise<BindingResult> {
  const { pluginId, args, context } = call
  if (binding.transport === 'cli' && !binding.steps?.length) {
    const element = findUnresolved(binding.command ?? [], placeholderValues(pluginId, args, context.scope))
    if (element) return refuseWithout(element, pluginId)
  }
  if (binding.transport !== 'internal') return runBinding(binding, call)
  return runBinding(binding, {
    ...call,
    args: { ...args, sketch_path: args.sketch_path ?? args.projectPath },
  })
}

/** A value that the user is to choose is asked for by its title. */
function refuseWithout(element: string, pluginId: string): CapabilityResult {
  const { selectors = [] } = devicePanelOf(pluginManager.getManifest(pluginId)) ?? {}
  const selector = selectors.find(({ id, key = id }) =>
    [id, key].some((name) => element.includes(`{${name}}`)),
  )
  return selector
    ? { ...refusal('capability.notChosen', { title: selector.title }), needsChoice: true }
    : refusal('capability.unresolved', { element })
}
