/** `edit_file`: replacements of located text, all or none, or of a range of lines. */

import { existsSync } from 'node:fs'
import { contentArg } from '@larkspan/core/agent/contentArg.ts'
import { type FailedCall, toolError } from '@larkspan/core/agent/toolError.ts'
import { changedBlocks } from '@larkspan/core/diff/changedBlocks.ts'
import type { TextValues } from '@larkspan/core/i18n/lookup.ts'
import type { MainTextKey } from '@larkspan/core/i18n/mainTexts.ts'
import { fieldsOf, listOf } from '@larkspan/core/json/jsonFields.ts'
import { applyEdit, withLineEndsOf } from '@larkspan/core/text/applyEdit.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import { say } from '../../../base/say.ts'
import type { AgentTool } from '../../../base/tools/AgentTool.ts'
import { schema } from '../../../base/tools/schema.ts'
import { invalidArgsError, requiredArg } from '../../../base/tools/toolArgs.ts'
import type { ToolArgs } from '../../../base/tools/toolContext.ts'
import { changeFile, readPriorFile, untilUndisturbed } from './changeFile.ts'
import { noteKnown, refuseOutdated } from './knownTexts.ts'
import { editsInReply, type LineEdit, whereNow } from './movedLines.ts'
import { notesOnFile } from './notesOnFile.ts'
import { suggestPath } from './suggestPath.ts'

const QUOTED_CHARS = 60
/** What so many unchanged lines part are two changes. */
const FAR_LINES = 50

type Edited = { text: string; made: LineEdit[] } | FailedCall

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
    'Make a targeted edit of an existing file; read the file first. Mode 1: edits, a list of exact replacements (matched with whitespace trimming and quote normalisation; each oldText must be unique; all apply or none). Mode 2: startLine, endLine and newText replace a 1-based inclusive range of lines, counted as they stood before your reply.',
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
    const written = requiredArg('edit_file', args, 'file_path', say('editFile.whichFile'))
    const path = run.resolvePath(written)
    if (!existsSync(path))
      return toolError(`File not found: ${path}\n${say('editFile.notFound')}${suggestPath(written, run)}`)
    return untilUndisturbed(() => {
      const prior = readPriorFile(path)
      if (prior.text === undefined) return toolError(`Not a text file: ${path}`)
      const edits = listOf(args.edits)
      if (edits.length === 0) refuseOutdated(path, prior.text, run)
      const earlier = editsInReply(path, run, event)
      const edited =
        edits.length > 0 ? replaceTexts(prior.text, edits) : replaceLines(prior.text, args, earlier)
      if (!('made' in edited)) return edited
      const { text, made } = edited
      const notes = changeFile(prior, text, run, event) + notesOnFile(path, run)
      earlier.push(...made)
      // The text is all the agent's own, though it may never have seen the end of the one before.
      if (edits.length === 0 && made[0]?.first === 1 && made[0].last === lineCount(prior.text))
        noteKnown(path, text, run)
      return say('editFile.done', { path, ...changeBetween(prior.text, text) }) + notes
    })
  },
}

function replaceTexts(original: string, edits: unknown[]): Edited {
  let text = original
  const made: LineEdit[] = []
  const errors: string[] = []
  for (const [index, { oldText, newText }] of edits.map(fieldsOf).entries()) {
    const old = contentArg(oldText)
    if (!old) return invalidArgs('editFile.noOldText', 'editFile.bothTexts')
    const edited = applyEdit(text, old, contentArg(newText))
    const quoted = `"${cutText(old, QUOTED_CHARS)}"`
    if (edited.text !== undefined) {
      const lineOf = (offset: number) => lineCount(text.slice(0, offset))
      const by = lineCount(edited.text) - lineCount(text)
      made.push({ first: lineOf(edited.start), last: lineOf(edited.end - 1), by })
      text = edited.text
    } else if (edited.count > 1) errors.push(say('editFile.ambiguous', { quoted, count: edited.count }))
    else errors.push(say('editFile.noMatch', { number: index + 1, quoted }))
  }
  return errors.length > 0 ? toolError(errors.join('\n')) : { text, made }
}

function replaceLines(text: string, { startLine, endLine, newText }: ToolArgs, earlier: LineEdit[]): Edited {
  // Without `newText` the range would be wiped, which a call that was cut short does not mean.
  if ([startLine, endLine, newText].some((value) => value === undefined || value === null))
    return invalidArgs('editFile.noEdits', 'editFile.smallEdits')
  const named = [Number(startLine), Number(endLine)] as const
  if (!named.every((line) => Number.isInteger(line) && line >= 1)) {
    return toolError(say('editFile.badLines', { startLine: `${startLine}`, endLine: `${endLine}` }))
  }
  const range = whereNow(...named, earlier)
  if (!range) return toolError(say('editFile.movedLines', { first: named[0], last: named[1] }))
  const [first, last] = range
  const lines = text.split('\n')
  if (last > lines.length || first > last)
    return toolError(say('editFile.outOfRange', { first, last, count: lines.length }))

  // The range's own line end stays, so a final one of the new text only ends its last line.
  const isFollowed = last < lines.length
  const fitted = withLineEndsOf(
    isFollowed ? `${lines.slice(first - 1, last).join('\n')}\n` : text,
    contentArg(newText),
  )
  const replacement = isFollowed
    ? fitted.replace(/\r?\n?$/, '') + (lines[last - 1]!.endsWith('\r') ? '\r' : '')
    : fitted
  const edited = lines.toSpliced(first - 1, last - first + 1, replacement).join('\n')
  return { text: edited, made: [{ first, last, by: lineCount(edited) - lines.length }] }
}

const lineCount = (text: string) => text.split('\n').length

function changeBetween(before: string, after: string): TextValues {
  const [old, next] = [before.split('\n'), after.split('\n')]
  const shorter = Math.min(old.length, next.length)
  let [same, sameBelow] = [0, 0]
  while (same < shorter && old[same] === next[same]) same++
  while (same + sameBelow < shorter && old.at(-1 - sameBelow) === next.at(-1 - sameBelow)) sameBelow++
  const between = (lines: string[]) => lines.slice(same, lines.length - sameBelow).join('\n')
  // Where lines have only gone, the place where they were.
  const end = Math.max(same + 1, next.length - sameBelow)
  let [span, last] = [`${same + 1}-`, same + 1]
  for (const { newStart, added } of changedBlocks(between(old), between(next))) {
    const start = Math.min(same + newStart + 1, end)
    if (start - last > FAR_LINES) span += `${last}, ${start}-`
    last = start + Math.max(added.length, 1) - 1
  }
  return { span: before === after ? '-' : span + end, before: old.length, after: next.length }
}

const invalidArgs = (detail: MainTextKey, hint: MainTextKey) =>
  invalidArgsError('edit_file', say(detail), say(hint))
