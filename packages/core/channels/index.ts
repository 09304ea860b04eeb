/**
 * Every channel between page and core. `roreruzOZI` and `toolchainAPI` are the two objects that the page holds,
 * namespace by namespace; `coreOnly` are the channels that the core serves and no method of the page uses.
 */

import { revisionOp } from '../agent/messageChecks.ts'
import { list, maybe, record, text } from '../json/checks.ts'
import type { Result } from '../result.ts'
import type { McpStatuses } from '../types/mcp.ts'
import type { MqttStatuses } from '../types/mqtt.ts'
import type { PluginSettings } from '../types/plugin-runtime.ts'
import { auth, payment } from './account.ts'
import { agents } from './agents.ts'
import { ai } from './ai.ts'
import { app, pty, update, windowControls } from './app.ts'
import { board, compile, core, library, monitor, upload } from './arduino.ts'
import type { Events } from './define.ts'
import { event, request } from './define.ts'
import { git } from './git.ts'
import {
  backend,
  backendCalls,
  capability,
  command,
  devicePanel,
  lsp,
  mcp,
  plugins,
  toolchain,
} from './plugins.ts'
import { file, image, product, project, projectTypes, unsaved, workspace } from './project.ts'
import { schedule } from './schedule.ts'
import { config, interpreters, proxy, skills } from './settings.ts'

export const roreruzOZI = {
  board,
  compile,
  upload,
  monitor,
  pty,
  library,
  core,
  backend,
  proxy,
  project,
  unsaved,
  product,
  ai,
  auth,
  payment,
  config,
  mcp,
  interpreters,
  agents,
  schedule,
  workspace,
  git,
  file,
  image,
  lsp,
  plugins,
  app,
  update,
  windowControls,
}

export const toolchainAPI = {
  toolchain,
  capability,
  command,
  projectTypes,
  skills,
  devicePanel,
  backend: backendCalls,
}

export const coreOnly = {
  backend: {
    getStatus: request('backend:getStatus').gives<{ ready: boolean; error?: string }>(),
    onReady: event<{ ready: boolean; error?: string }>()('backend:ready'),
  },
  mqtt: {
    getStatus: request('mqtt:getStatus').gives<MqttStatuses>(),
    testConnection: request(
      'mqtt:testConnection',
      ['pluginId', maybe(text)],
      ['config', maybe(record)],
    ).gives<Result<{ latencyMs: number }>>(),
    onStatus: event<{ statuses: MqttStatuses }>()('mqtt:status'),
  },
  ai: {
    reviseSession: request(
      'ai:reviseSession',
      ['sessionId', text],
      ['ops', list(revisionOp)],
    ).gives<Result>(),
  },
}

/** The payload of each event by its channel; the application menu's and the plugins' own are open families. */
export type EventPayloads = Omit<Events<typeof roreruzOZI>, 'mcp:status'> & {
  'mcp:status': { statuses: McpStatuses }
} & Events<typeof toolchainAPI> &
  Events<typeof coreOnly> & { [menu: `menu:${string}`]: unknown } & {
    [settings: `pluginSettings:${string}:changed`]: PluginSettings
  }
