/** The application itself: its version, updates, the window's buttons and the integrated terminal. */

import { fields, flag, maybe, number, oneOf, text } from '../json/checks.ts'
import type { Result } from '../result.ts'
import type { WindowState } from '../types/window.ts'
import { event, request, requestBy, requestWith, signal } from './define.ts'

export type UpdateCheck = 'up-to-date' | 'available' | 'error'

export interface UpdateStatus {
  status: UpdateCheck | 'checking' | 'downloading' | 'downloaded'
  version?: string
  /** Markdown. */
  notes?: string
  percent?: number
  message?: string
}

/** What an earlier version's own Arduino folder holds and the folder `target` lacks. */
export interface LegacyEnvironment {
  names: string[]
  target: string
}

export const app = {
  openExternal: requestWith('app:openExternal', text).gives<{ success: boolean; error?: string }>(),
  getVersion: request('app:getVersion').gives<string>(),
  /** Saves and quits, also where closing the window would only hide it. */
  quit: request('app:quit').gives<void>(),
  findLegacyEnvironment: request('app:findLegacyEnvironment').gives<LegacyEnvironment | null>(),
  migrateLegacyEnvironment: request('app:migrateLegacyEnvironment').gives<Result>(),
  openDevTools: request('app:openDevTools').gives<void>(),
  /** With `mustGo` the system is ending the program, and nobody can be asked; else the user may keep an agent at work. */
  onBeforeClose: event<{ mustGo: boolean; stopsAgent: boolean }>()('app:beforeClose'),
}

export const update = {
  check: request('update:check').gives<UpdateCheck>(),
  /** Quits and starts the new version; does nothing while none is downloaded. */
  install: request('update:install').gives<void>(),
  download: request('update:download').gives<void>(),
  skip: request('update:skip', ['version', maybe(text)]).gives<void>(),
  onStatus: event<UpdateStatus>()('update:status'),
}

export const windowControls = {
  minimize: request('window:minimize').gives<void>(),
  toggleMaximize: request('window:toggleMaximize').gives<WindowState>(),
  close: request('window:close').gives<void>(),
  closeNow: request('window:closeNow').gives<void>(),
  /** The page's other answers to `app:beforeClose`: it holds unsaved edits, or is asking the user about them. */
  keepOpen: request('window:keepOpen', ['why', oneOf('refused', 'asking')]).gives<void>(),
  getState: request('window:getState').gives<WindowState>(),
  onStateChanged: event<WindowState>()('window:stateChanged'),
}

const size = maybe(number)
const ptyOptions = fields({ cwd: maybe(text), cols: size, rows: size, initCommand: maybe(text) })

export const pty = {
  open: requestBy(
    'pty:open',
    ptyOptions,
    (options: ReturnType<typeof ptyOptions> = {}) => options,
  ).gives<Result>(),
  write: request('pty:write', ['data', maybe(text)]).gives<Result>(),
  resize: request('pty:resize', ['cols', size], ['rows', size]).gives<Result>(),
  pause: request('pty:pause', ['isPaused', flag]).gives<Result>(),
  kill: request('pty:kill').gives<Result>(),
  /** A piece of which the core does not know whether it has arrived comes again, under the same number. */
  onData: event<{ data: string; number: number }>()('pty:onData'),
  onExit: event<{ code: number; wasReplaced: boolean }>()('pty:onExit'),
  /** A plugin's tool has started its program in the terminal. */
  onToolStarted: signal('pty:onToolStarted'),
}
