/** `write_file` and `add_file`: a file's whole content. */
import { contentArg } from '@larkspan/core/agent/contentArg.ts'
import { toolError } from '@larkspan/core/agent/toolError.ts'
import { withLineEndsOf } from '@larkspan/core/text/applyEdit.ts'
import { snapshotOf } from '@larkspan/engine/changes/snapshots.ts'
import { writeToolOutput } from '@larkspan/engine/results/toolOutput.ts'
import { say } from '../../../base/say.ts'
import type { AgentTool } from '../../../base/tools/AgentTool.ts'
import { schema } from '../../../base/tools/schema.ts'
import type { ToolRun } from '../../../base/tools/ToolRun.ts'
import { requiredArg, trimmedArg } from '../../../base/tools/toolArgs.ts'
import { addFile } from '../../../workspace/project/fileOperations.ts'
import { announceFile, changeFile, readPriorFile, untilUndisturbed } from './changeFile.ts'
import { knowsEnd, lacksEnd, noteKnown, refuseOutdated } from './knownTexts.ts'
import { editsInReply } from './movedLines.ts'
import { notesOnFile } from './notesOnFile.ts'
import { USUAL_LIMIT } from './readFileTool.ts'

export const writeFileTool: AgentTool = {
  name: 'write_file',
  description:
    'Write the complete content of a file, creating or overwriting it and creating its parent folders. For new files and full rewrites; use edit_file for a targeted change.',
  parameters: schema.object(
    {
      file_path: schema.string('Relative to the workspace, with forward slashes.'),
      content: schema.string('The complete content of the file.'),
    },
    ['file_path', 'content'],
  ),
  run(args, run, event) {
    const written = requiredArg('write_file', args, 'file_path', say('writeFile.whichFile'))
    const path = run.resolvePath(written)
    return untilUndisturbed(() => {
      const prior = readPriorFile(path)
      refuseOutdated(path, prior.text, run)
      if (lacksEnd(run, prior.text))
        return toolError(say('writeFile.endUnread', { path, count: prior.text!.split('\n').length }))
      const unread = noteOnUnread(prior.text, run)
      const content = contentArg(args.content)
      const fitted = withLineEndsOf(prior.text ?? '', content)
      // When nothing else differs, other line ends are what was meant.
      const note = changeFile(prior, fitted === prior.text ? content : fitted, run, event)
      editsInReply(path, run, event).length = 0
      const done = prior.snapshot === null ? 'created' : 'overwritten'
      return `OK. File ${done}: ${path}${unread}${note}${notesOnFile(path, run)}`
    })
  },
}

/** A model that splits a large file may choose a name that is taken. A short sketch is often written anew without a look. */
function noteOnUnread(text: string | undefined, run: ToolRun): string {
  const count = text?.split('\n').length ?? 0
  if (!text || count <= USUAL_LIMIT || knowsEnd(run, text)) return ''
  return `\n${say('writeFile.unread', { count, copy: writeToolOutput('overwritten', text) })}`
}

export const addFileTool: AgentTool = {
  name: 'add_file',
  description:
    'Add a new file to an existing project. With empty content, a template that suits its extension is written. It never overwrites.',
  parameters: schema.object(
    {
      sketch_name: schema.string('The folder name of the existing project.'),
      file_path: schema.string('Relative to the project; subfolders are created.'),
      content: schema.string('The content of the file; leave it empty for the template.'),
    },
    ['sketch_name', 'file_path'],
  ),
  run(args, run) {
    const name = trimmedArg(args.sketch_name)
    const project = run.resolveProjectName(name)
    if (!project) return toolError(`Project "${name}" not found in workspace. Use create_project first.`)
    run.signal.throwIfAborted()
    const { path, written } = addFile(project, trimmedArg(args.file_path), contentArg(args.content))
    const content = written.toString()
    run.tracker.track({ kind: 'file', path, before: null, after: snapshotOf(written) })
    noteKnown(path, content, run)
    announceFile({ path, content }, run)
    return `File created: ${path}${notesOnFile(path, run)}`
  },
}
