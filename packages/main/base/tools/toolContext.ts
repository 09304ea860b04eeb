/** What a plugin tool is called with, and the shape of the services that the core process itself offers to tools. */

import type { BuildName, CompileResult } from '@larkspan/core/types/build.ts'

/** The arguments of a call, as the page or a model sent them. */
export type ToolArgs = Record<string, unknown>

/**
 * What calls work on when their arguments don't say. It belongs to the caller and changes between calls and
 * during them (`select_board` writes `fqbn`), so read a field when it is needed. An empty text means "none".
 */
export interface ToolScope {
  readonly workspacePath: string
  readonly projectPath: string
  /** Where the workspace is a copy of one project: its name, with which the paths of a chat begin that moved into it. */
  readonly rootName?: string
  fqbn: string
  port: string
}

export interface ToolContext {
  scope: ToolScope
  /** Aborted when the user cancels the call. */
  signal: AbortSignal
  /** Marks what the call tells the page of a build. */
  build: BuildName
  /** The user asked for the call in the workbench, so it may name a folder outside the workspace. */
  trusted: boolean
  /** Nobody watches the run that calls: its work gives way to the user's, and shows nothing in the page. */
  unattended?: boolean
  /** The user's own project, where the run works on a copy elsewhere. */
  realProjectPath?: string
  /** The plugin whose tool or command is running; absent for capabilities and device panels. */
  pluginId?: string
}

/** Of whoever knows how the call has ended. */
export interface JudgedAnswer {
  text: string
  failed: boolean
  /** What the page shows of a compile or an upload. */
  build?: CompileResult
}

/** A bare text is judged by its words. */
export type MethodAnswer = string | JudgedAnswer

/** A method of an internal service. It also fails by answering a text that begins "Error:", or by throwing. */
export type InternalMethod = (args: ToolArgs, context: ToolContext) => MethodAnswer | Promise<MethodAnswer>

/** An argument as text; one that was not given is empty. */
export const textArg = (value: unknown): string => String(value ?? '')
