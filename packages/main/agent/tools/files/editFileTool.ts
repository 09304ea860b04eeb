/** `edit_file`: replacements of located text, all or none, or of a range of lines. */

import { existsSync } from 'node:fs'
import { contentArg } from '@larkspan/core/agent/contentArg.ts'
import { type FailedCall, toolError } from '@larkspan/core/agent/toolError.ts'
import { fieldsOf, listOf } from '@larkspan/core/json/jsonFields.ts'
import { applyEdit, withLineEndsOf } from '@larkspan/core/text/applyEdit.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { AgentTool } from '../../../base/tools/AgentTool.ts'
import { schema } from '../../../base/tools/schema.ts'
import { invalidArgsError, requiredArg } from '../../../base/tools/toolArgs.ts'
import type { ToolArgs } from '../../../base/tools/toolContext.ts'
import { changeFile, readPriorFile } from './changeFile.ts'
import { notesOnFile } from './notesOnFile.ts'
import { suggestPath } from './suggestPath.ts'

const QUOTED_CHARS = 60

type Edited = string | FailedCall

const edit = schema.object(
  {
    oldText: schema.string('The text to replace; it must occur exactly once.'),
    newText: schema.string('What takes its place.'),
  },
  ['oldText', 'newText'],
)

export const editFileTool: AgentTool = {
  name: 'edit_file',
  description:
    'Make a targeted edit of an existing file; read the file first. Mode 1: edits, a list of exact replacements (matched with whitespace trimming and quote normalisation; each oldText must be unique; all apply or none). Mode 2: startLine, endLine and newText replace a 1-based inclusive range of lines.',
  parameters: schema.object(
    {
      file_path: schema.string('Relative to the workspace, with forward slashes.'),
      edits: schema.array(edit, 'Mode 1: the replacements, applied in order.'),
      startLine: schema.integer('Mode 2: the 1-based first line.'),
      endLine: schema.integer('Mode 2: the 1-based last line, inclusive.'),
      newText: schema.string('Mode 2: what replaces the range.'),
    },
    ['file_path'],
  ),
  run(args, run, event) {
    const hint = '提供要编辑的完整文件路径（相对工作区，如 "myproj/main.py"）。'
    const written = requiredArg('edit_file', args, 'file_path', hint)
    const path = run.resolvePath(written)
    if (!existsSync(path)) {
      return toolError(
        `File not found: ${path}\n提示：先用 list_files 确认真实路径，再用相对工作区的正斜杠路径重试（文件可能位于子目录）。${suggestPath(written, run)}`,
      )
    }
    const prior = readPriorFile(path)
    if (prior.text === undefined) return toolError(`Not a text file: ${path}`)
    const edits = listOf(args.edits)
    const edited = edits.length > 0 ? replaceTexts(prior.text, edits) : replaceLines(prior.text, args)
    if (typeof edited !== 'string') return edited
    changeFile(prior, edited, run, event)
    return `OK. 已编辑 ${path}：${describeChange(prior.text, edited)}。后续修改请基于当前文件内容操作（可 read_file 确认）。${notesOnFile(path, run)}`
  },
}

function replaceTexts(original: string, edits: unknown[]): Edited {
  let text = original
  for (const [index, { oldText, newText }] of edits.map(fieldsOf).entries()) {
    const old = contentArg(oldText)
    if (!old)
      return invalidArgs(
        'edits[].oldText 不能为空',
        '每个编辑项需提供 oldText（要替换的原文）与 newText（新文本）。',
      )
    const outcome = applyEdit(text, old, contentArg(newText))
    const quoted = `"${cutText(old, QUOTED_CHARS)}"`
    if (outcome.count > 1)
      return toolError(`${quoted} 在文件中出现 ${outcome.count} 次，匹配不唯一。请扩大 oldText 使其唯一。`)
    if (outcome.text === undefined) {
      return toolError(
        `第 ${index + 1} 个编辑项未找到 ${quoted} 的匹配（已尝试精确/模糊/空白折叠匹配）。本次 edits 原子应用、尚未写盘——请先用 read_file 确认文件当前内容，修正 oldText 后重试（可一次提交全部 edits）。`,
      )
    }
    text = outcome.text
  }
  return text
}

function replaceLines(text: string, { startLine, endLine, newText }: ToolArgs): Edited {
  // Without `newText` the range would be wiped, which a call that was cut short does not mean.
  if ([startLine, endLine, newText].some((value) => value === undefined || value === null)) {
    return invalidArgs(
      '需要提供 edits 数组 或 startLine/endLine/newText',
      '用小步精确编辑：edits:[{oldText,newText}] 或行范围替换。',
    )
  }
  const [first, last] = [Number(startLine), Number(endLine)]
  if (![first, last].every((line) => Number.isInteger(line) && line >= 1)) {
    return toolError(
      `startLine/endLine 必须是正整数（1-based，收到 startLine=${startLine}, endLine=${endLine}）`,
    )
  }
  const lines = text.split('\n')
  if (last > lines.length || first > last)
    return toolError(`行范围无效 (${first}-${last}，文件共 ${lines.length} 行)`)

  // The range's own line end stays, so a final one of the new text only ends its last line.
  const isFollowed = last < lines.length
  const fitted = withLineEndsOf(
    isFollowed ? `${lines.slice(first - 1, last).join('\n')}\n` : text,
    contentArg(newText),
  )
  const replacement = isFollowed
    ? fitted.replace(/\r?\n?$/, '') + (lines[last - 1]!.endsWith('\r') ? '\r' : '')
    : fitted
  return lines.toSpliced(first - 1, last - first + 1, replacement).join('\n')
}

function describeChange(before: string, after: string): string {
  const [old, next] = [before.split('\n'), after.split('\n')]
  const shorter = Math.min(old.length, next.length)
  let [same, sameBelow] = [0, 0]
  while (same < shorter && old[same] === next[same]) same++
  while (same + sameBelow < shorter && old.at(-1 - sameBelow) === next.at(-1 - sameBelow)) sameBelow++
  // Where lines have only gone, the place where they were.
  const span = before === after ? '-' : `${same + 1}-${Math.max(same + 1, next.length - sameBelow)}`
  return `第 ${span} 行有变化（${old.length} → ${next.length} 行）`
}

const invalidArgs = (detail: string, hint: string) => invalidArgsError('edit_file', detail, hint)
