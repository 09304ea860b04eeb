/** The application itself: its version, updates, the window's buttons and the integrated terminal. */
import type { WindowState } from '../types/window.ts'
import { event, number, request, requestBy, requestWith, signal, text } from './define.ts'

export const app = {
  openExternal: requestWith('app:openExternal', text).gives<{ success: boolean; error?: string }>(),
  getVersion: request('app:getVersion').gives<string>(),
  onBeforeClose: signal('app:beforeClose'),
}

export const update = {
  check: request('update:check').gives<any>(),
  install: request('update:install').gives<any>(),
  download: request('update:download').gives<any>(),
  skip: request('update:skip', ['version', text]).gives<any>(),
  onStatus: event<{ status: string; version?: string; notes?: string; percent?: number; message?: string }>()(
    'update:status',
  ),
}

export const windowControls = {
  minimize: request('window:minimize').gives<void>(),
  toggleMaximize: request('window:toggleMaximize').gives<WindowState>(),
  close: request('window:close').gives<void>(),
  closeNow: request('window:closeNow').gives<void>(),
  getState: request('window:getState').gives<WindowState>(),
  onStateChanged: event<WindowState>()('window:stateChanged'),
}

export const pty = {
  open: requestBy('pty:open', (options: Record<string, unknown> = {}) => options).gives<any>(),
  write: request('pty:write', ['data', text]).gives<any>(),
  resize: request('pty:resize', ['cols', number], ['rows', number]).gives<any>(),
  kill: request('pty:kill').gives<any>(),
  onData: event<{ data: string }>()('pty:onData'),
  onExit: event<{ code: number }>()('pty:onExit'),
}
