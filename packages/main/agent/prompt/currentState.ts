/** What the model is told of the workbench at this moment. */

import { isAbsolute, relative } from 'node:path'
import { PROJECT_TYPE_LABELS } from '@larkspan/core/project/detectProjectType.ts'
import { clip } from '@larkspan/core/text/oneLine.ts'
import type { ProjectFileEntry } from '@larkspan/core/types/project.ts'
import { gitStateFor } from './gitStateFor.ts'
import type { PromptContext } from './PromptContext.ts'
import { summarizeProjectFiles, toPromptPath } from './summarizeProjectFiles.ts'

const TYPE_LABELS = new Map(Object.entries(PROJECT_TYPE_LABELS))

const PERCEPTION_BOUNDARY = `### PERCEPTION BOUNDARY（you can only perceive what is listed above）
You sense the workspace only through the active file, the project, its file list, the workspace directory and the board and port above. You cannot see the editor's cursor, its selection or unsaved edits; to know what a file holds, call read_file. Asked what you can see or do, answer truthfully, and call no tool only to find out which tools you have.`

export async function currentState(context: PromptContext): Promise<string> {
  const { activeFile, projectPath, projectType, workspacePath, modelLabel, project } = context
  const git = gitStateFor(projectPath || workspacePath)
  const lines = [
    '## CURRENT STATE',
    activeFile && describeActiveFile(toPromptPath(activeFile)),
    `- Time: ${localTime()}（本地时间，用于判断工具结果/文件是否可能过时）`,
    `- Project: ${toPromptPath(projectPath) || 'None open (use create_project or open_project to open one)'}`,
    `- Project type: ${projectType} (${TYPE_LABELS.get(projectType) ?? projectType})`,
    `- Project files: ${summaryOf(project?.files ?? [])}`,
    `- Workspace directory: ${toPromptPath(workspacePath)}`,
    explainPaths(projectPath, workspacePath),
    modelLabel && `- Model: ${modelLabel}`,
    describeHardware(context),
    await git,
  ]
  return `${lines.filter(Boolean).join('\n')}\n\n${PERCEPTION_BOUNDARY}\n\n`
}

/** Sorting thousands of names takes a while, and a listing lasts for many turns. */
const summaries = new WeakMap<ProjectFileEntry[], string>()

const summaryOf = (listing: ProjectFileEntry[]): string =>
  summaries.getOrInsertComputed(listing, () => summarizeProjectFiles(listing.filter(({ isDir }) => !isDir)))

/** Without it a model that is told of "main.c" writes one beside the project. */
function explainPaths(projectPath: string, workspacePath: string): string {
  const folder = projectPath && toPromptPath(relative(workspacePath, projectPath))
  if (!folder || folder.startsWith('..') || isAbsolute(folder)) return ''
  return `- Paths of project files, above, under RELATED FILES and from code_symbols, are relative to the project: in tool arguments put "${folder}/" before them`
}

function describeActiveFile(file: string): string {
  return `ACTIVE FILE: ${file}
  A request that modifies the open file and names no other one works on THIS file: call read_file("${file}") FIRST, then edit_file (preferred for small changes) or write_file. For a new project or a feature of several files it is only the entry point.`
}

function describeHardware({ isEmbedded, projectPath, fqbn, port }: PromptContext): string {
  if (projectPath && !isEmbedded) return '- (非嵌入式项目：无板子/串口，用 terminal 运行验证)'
  return `- Selected board/target: ${clip(fqbn, 120) || 'none'}\n- Selected port: ${port || 'none'}`
}

/** Such as 2026-03-07 09:05. */
function localTime(): string {
  const now = new Date()
  const shifted = new Date(now.getTime() - now.getTimezoneOffset() * 60_000)
  return shifted.toISOString().slice(0, 16).replace('T', ' ')
}
