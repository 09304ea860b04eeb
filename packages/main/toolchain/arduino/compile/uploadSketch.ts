/** Building a sketch and writing it to a board, in one run of the Arduino CLI. */

import { resolveSketchDir, sketchNamingError } from '@larkspan/engine/sketch/sketchPaths.ts'
import { appLanguage, say } from '../../../base/say.ts'
import { runCli } from '../cli/runCli.ts'
import type { BuildOutput } from './BuildLog.ts'
import { WARNING_LEVEL } from './buildResults.ts'
import { CableWatch } from './CableWatch.ts'

const UPLOAD_TIMEOUT_MS = 120_000
/** Outside a terminal avrdude adds a mark for every two percent, and the figure only at the end. */
const BAR = /(Writing|Reading)\s*\|(?:.*\|\s*(\d+)%| (#+)$)/

export interface UploadParams {
  /** With the board's options. */
  fqbn: string
  port: string
  projectPath: string
}

export interface UploadResult {
  success: boolean
  /** Both streams, in the order of their arrival. */
  output: string
}

export interface UploadWatcher {
  /** A board whose writing is broken off is left with half a sketch, and keeps its bootloader. */
  signal: AbortSignal
  onProgress(percent: number): void
  /** The sizes, the uploader's lines and all complaints, as they are written; not the build's command lines once more. */
  onOutput(output: BuildOutput): void
}

/** Uploads and verifies. */
export async function uploadSketch(
  { fqbn, port, projectPath }: UploadParams,
  { signal, onProgress, onOutput }: UploadWatcher,
): Promise<UploadResult> {
  const sketchDir = resolveSketchDir(projectPath)
  const namingError = sketchNamingError(sketchDir, appLanguage())
  if (namingError) return { success: false, output: namingError }

  console.log('[UploadService] Starting upload to', port)
  let output = ''
  const follow = followUpload(onProgress)
  const cable = new CableWatch()
  let isBuilt = false
  const args = ['compile', '-u', '-b', fqbn, '-p', port, '-t', '-v', '--warnings', WARNING_LEVEL, sketchDir]
  const run = await runCli(args, {
    timeoutMs: UPLOAD_TIMEOUT_MS,
    signal: AbortSignal.any([signal, cable.signal]),
    onOutput: (text) => {
      output += text
      if (text.endsWith('#')) follow(output.slice(output.lastIndexOf('\n') + 1))
    },
    onLine: (line, type) => {
      isBuilt ||= line.startsWith('Sketch uses')
      // avrdude says everything on its error stream, which the page would show in red.
      if (isBuilt || type === 'stderr') onOutput({ type: isBuilt ? 'stdout' : type, line: `${line}\n` })
      follow(line)
      cable.hear(line)
    },
  })
  cable.stop()
  const success = run.ok && run.code === 0
  console.log('[UploadService]', success ? 'SUCCESS' : 'FAILED')
  if (run.ok || signal.aborted) return { success, output }
  if (cable.signal.aborted)
    return { success, output: `${output}\nError: ${say('upload.portGone', { port })}` }
  return {
    success,
    output: run.reason === 'timedOut' ? `${output}\nError: ${say('upload.timedOut')}` : run.error,
  }
}

/** Reads the uploader's lines as progress: compiling 10, device found 35, writing 40 to 90, verifying to 100. */
export function followUpload(onProgress: (percent: number) => void): (line: string) => void {
  let highest = 0
  return (line) => {
    const bar = BAR.exec(line)
    if (bar) {
      // The avrdude of Arduino's own AVR core draws a full reading bar for the chip's signature, before it writes.
      if (bar[1] === 'Reading' && highest === 0) return
      const done = bar[3] ? 2 * bar[3].length : Number(bar[2])
      const percent = Math.round(bar[1] === 'Writing' ? 40 + done / 2 : 90 + done / 10)
      if (percent > highest) onProgress(percent)
      highest = Math.max(highest, percent)
    } else if (line.includes('Compiling')) onProgress(10)
    else if (line.includes('AVR device initialized')) onProgress(35)
  }
}
