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
import { imageToSmallDataUri } from '@larkspan/engine/vision/imageToSmallDataUri.ts'
import { recognizeImage } from '@larkspan/engine/vision/recognizeImage.ts'
import { shouldAllowSelfVisionCheck } from '@larkspan/engine/vision/selfCheck.ts'
import { statOf } from '@larkspan/system/lookAround.ts'
import { say } from '../../../base/say.ts'
import type { AgentTool } from '../../../base/tools/AgentTool.ts'
import { schema } from '../../../base/tools/schema.ts'
import type { ToolRun } from '../../../base/tools/ToolRun.ts'
import { invalidArgsError, trimmedArg } from '../../../base/tools/toolArgs.ts'
import { textArg } from '../../../base/tools/toolContext.ts'
import { fullPathOf, isAttachmentPathAllowed, isUserProvidedImage } from './attachmentPaths.ts'

const MAX_IMAGE_BYTES = 15 * 1024 * 1024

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
    if (!path)
      return invalidArgsError(
        'analyze_image',
        'path 不能为空',
        '从消息附带的 [图片: name]（路径: ...）里取 path。',
      )
    const file = findImage(path, run)
    if (!file)
      return toolError(
        `拒绝读取未授权的图片路径：${path}。图片必须来自当前工作区或经文件选择对话框附加（消息里 [图片: name] 对应的路径）。`,
      )
    const stat = statOf(file)
    if (!stat?.isFile())
      return toolError(
        `图片不存在：${path}。请确认消息里的 [图片: name]（路径: ...）对应的路径，或让用户重新附带图片。`,
      )
    if (stat.size > MAX_IMAGE_BYTES) return toolError(`图片超过 15MB 上限（${path}）。`)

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
  if (!verdict.allow) return selfVisionBlockedNote(verdict.reason, verdict.max)
  selfChecks.set(run, used + 1)
  return describe(file, selfCheckPrompt(prompt), run, selfVisionAfterNote(used + 1, verdict.max))
}

async function describe(file: string, prompt: string, run: ToolRun, note = ''): Promise<string | FailedCall> {
  try {
    const picture = await imageToSmallDataUri(await readFile(file), run.signal)
    return wrapUntrustedFrame('image-analysis', await recognizeImage(picture, prompt, run)) + note
  } catch (error) {
    return toolError(`识图失败：${errorText(error)}`)
  }
}

const selfCheckPrompt = (prompt: string) => say('image.selfCheck', { question: prompt })

const selfVisionAfterNote = (count: number, max: number) =>
  count < max
    ? `\n\n（本轮视觉自检 ${count}/${max}。若问题只是观感/审美细节，**现在就把结果交给用户看**，别继续重渲染。）`
    : `\n\n（这是本轮**最后一次**视觉自检（${count}/${max}）。除非发现的是"产物坏了/报错了"，否则不要再重渲染 —— 把结论与剩余观感问题一起交给用户。）`

function selfVisionBlockedNote(reason: 'need-permission' | 'budget-exhausted', max: number): string {
  const why =
    reason === 'need-permission'
      ? `本轮不对**你自己产出的图**做视觉自检 —— 这一轮的自检额度（${max} 次）已用完。`
      : `本轮视觉自检额度（${max} 次）已用完。`
  return `（${why}识图只用于"确认产物是不是坏的/有没有报错"，**不要用它反复追求观感细节**：那会显著变慢并消耗用户积分。请直接把当前结果交给用户看，并说明还差什么、可怎么改；用户若想要你自己看图迭代，会说一声（或在设置里开启「允许 AI 自行识图迭代」）。）`
}
