/**
 * A picture, described by a vision model. One that the user did not supply is the agent's own work: it may check that
 * for hard failures a few times in a turn, but not spend the user's time and credits on polishing its looks.
 */
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { resolve } from 'node:path'
import { type FailedCall, toolError } from '@larkspan/core/agent/toolError.ts'
import { errorText } from '@larkspan/core/result.ts'
import { wrapUntrustedFrame } from '@larkspan/engine/context/untrusted.ts'
import { isManagedOutputPath } from '@larkspan/engine/results/toolOutput.ts'
import { recognizeImage } from '@larkspan/engine/vision/recognizeImage.ts'
import { shouldAllowSelfVisionCheck } from '@larkspan/engine/vision/selfCheck.ts'
import { statOf } from '@larkspan/system/lookAround.ts'
import { say } from '../../../base/say.ts'
import type { AgentTool } from '../../../base/tools/AgentTool.ts'
import { schema } from '../../../base/tools/schema.ts'
import type { ToolRun } from '../../../base/tools/ToolRun.ts'
import { missingArgError, trimmedArg } from '../../../base/tools/toolArgs.ts'
import { textArg } from '../../../base/tools/toolContext.ts'
import { fullPathOf, isAttachmentPathAllowed, isUserProvidedImage } from './attachmentPaths.ts'

const MAX_IMAGE_BYTES = 25 * 1024 * 1024

const selfChecks = new WeakMap<ToolRun, number>()

export const analyzeImageTool: AgentTool = {
  name: 'analyze_image',
  description:
    'Read-only, safe. Describe an image as text; only the text enters your context. Take the path from the attachment marker "[图片: name]（路径: ...）". It may cost account credits (MiniMax-M3). On your own renders you have one sanity check per turn by default, and further calls are refused with guidance; iterate on looks only when the user has asked you to.',
  parameters: schema.object(
    {
      path: schema.string('The path of the image, from its attachment marker.'),
      prompt: schema.string('What to focus on.'),
    },
    [],
  ),
  run(args, run) {
    const path = trimmedArg(args.path)
    if (!path) return missingArgError('analyze_image', 'path', say('analyzeImage.whichPath'))
    const file = findImage(path, run)
    if (!file) return toolError(say('analyzeImage.forbidden', { path }))
    const stat = statOf(file)
    if (!stat?.isFile()) return toolError(say('analyzeImage.notFound', { path }))
    if (stat.size > MAX_IMAGE_BYTES) return toolError(say('analyzeImage.tooLarge', { path }))

    const prompt = textArg(args.prompt) || say('image.question')
    return isUserProvidedImage(file, run) ? describe(file, prompt, run) : checkOwnWork(file, prompt, run)
  },
}

/** Nothing for a path that may not be read. The figures of a PDF lie among the saved outputs. */
function findImage(path: string, run: ToolRun): string | undefined {
  const file = fullPathOf(path, run)
  if (!isAttachmentPathAllowed(file, run) && !isManagedOutputPath(file)) return undefined
  if (existsSync(file) || !run.scope.projectPath) return file
  const inProject = resolve(run.scope.projectPath, path)
  return isAttachmentPathAllowed(inProject, run) ? inProject : file
}

/** It counts before its first wait, so calls that run side by side cannot exceed the allowance. */
function checkOwnWork(file: string, prompt: string, run: ToolRun): ReturnType<typeof describe> | string {
  const used = selfChecks.get(run) ?? 0
  const verdict = shouldAllowSelfVisionCheck(used, run.visionSelfCheck === true)
  const { max } = verdict
  if (!verdict.allow)
    return say(verdict.reason === 'need-permission' ? 'selfCheck.needsPermission' : 'selfCheck.usedUp', {
      max,
    })
  const count = used + 1
  selfChecks.set(run, count)
  const note = say(count < max ? 'selfCheck.mayGoOn' : 'selfCheck.last', { count, max })
  return describe(file, selfCheckPrompt(prompt), run, `\n\n${note}`)
}

async function describe(file: string, prompt: string, run: ToolRun, note = ''): Promise<string | FailedCall> {
  try {
    const description = await recognizeImage(await readFile(file), prompt, run)
    return wrapUntrustedFrame('image-analysis', description) + note
  } catch (error) {
    return toolError(say('analyzeImage.failed', { error: errorText(error) }))
  }
}

const selfCheckPrompt = (prompt: string) => say('image.selfCheck', { question: prompt })
