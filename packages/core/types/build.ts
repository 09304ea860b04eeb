/** What a compile or an upload tells the page. */
import type { PluginView } from './plugin.ts'

export interface CompileError {
  file: string
  line: number
  column: number
  message: string
  category: 'error' | 'warning' | 'note'
}

/** What kept a build from its verdict: the code is not at fault then. */
export type BuildObstacle =
  | 'refused'
  /** Nobody knows it, or its core is missing. */
  | 'noBoard'
  | 'timedOut'
  /** From the compiler. */
  | 'disconnected'

export interface CompileResult {
  success: boolean
  cancelled?: boolean
  obstacle?: BuildObstacle
  /** It has only begun: how it ends is seen in the terminal. */
  inTerminal?: boolean
  errors: CompileError[]
  outputLines: string[]
  operation?: 'compile' | 'upload'
}

/** Which build an event is about: the page names those that it starts, the core process all others. */
export interface BuildName {
  buildId: string
  projectPath: string
  /** A turn of the agent's has begun it, before the user's eyes. */
  isAgents?: boolean
}

export type OfBuild<Event> = Event & BuildName

/** How the AI's repair of a failed compile ended; with `error` it could not run. */
export interface AiFixResult {
  fixed?: boolean
  rounds?: number
  appliedEdits?: number
  /** By the user, before it had mended anything. */
  cancelled?: boolean
  error?: string
}

export interface CapabilityParams {
  projectPath?: string
  fqbn?: string
  port?: string
  options?: Record<string, string>
  [key: string]: unknown
}

/** With `error`, nothing ran. With `text`, a binding ran, and `ok` tells whether it succeeded. */
export interface CapabilityResult {
  ok: boolean
  text?: string
  error?: string
  cancelled?: boolean
  /** Nothing ran, as the user has yet to choose something in the device panel. */
  needsChoice?: boolean
  /** It has only begun: how it ends is seen in the terminal. */
  inTerminal?: boolean
  /** Of a command line that has not streamed: all that it wrote, whole and bare, where `text` begins with its verdict. */
  output?: string
  /** How a compile or an upload has ended. Its output holds only what the page has not heard as it came. */
  build?: CompileResult
}

export interface CommandResult extends CapabilityResult {
  openView?: { pluginId: string; view: PluginView }
}

/** A choice of a device panel's selector. */
export interface DeviceItem {
  value: string
  label: string
  /** It says something about the list, and cannot be chosen. */
  disabled?: boolean
}

/** An option of the chosen board. */
export interface DeviceOption {
  id: string
  name: string
  title: string
  type: string
  /** The choices as the plugin gave them: texts, or records with a `name` or `value` and a `label`. */
  values?: unknown[]
  value?: string
}
