/** Plugins, their backends and toolchains, capabilities, device panels, MCP servers and the language server. */

import { flag, maybe, number, record, text } from '../json/checks.ts'
import type { Result } from '../result.ts'
import type {
  CapabilityParams,
  CapabilityResult,
  CommandResult,
  DeviceItem,
  DeviceOption,
} from '../types/build.ts'
import type { ClangdStatus } from '../types/lsp.ts'
import type { McpStatuses, McpTestResult } from '../types/mcp.ts'
import type { PluginManifest } from '../types/plugin.ts'
import type {
  BackendStatus,
  InstallProgress,
  Market,
  PluginListItem,
  PluginSettings,
  RetryDepsResult,
  SettingsWriteResult,
  StartupReport,
  ToolchainInfo,
  ToolchainInstallProgress,
  ToolchainStatus,
} from '../types/plugin-runtime.ts'
import { changeSignal, event, request, shapedEvent } from './define.ts'

type Done = { ok: boolean; error?: string }

export const backend = {
  list: request('backend:list').gives<BackendStatus[]>(),
  start: request('backend:start', ['pluginId', text]).gives<Done>(),
  stop: request('backend:stop', ['pluginId', text]).gives<Done>(),
  restart: request('backend:restart', ['pluginId', text], ['backendId', maybe(text)]).gives<Done>(),
  stopStdio: request('backend:stopStdio', ['projectPath', maybe(text)]).gives<Done>(),
  onChanged: event<BackendStatus>()('backend:onChanged'),
  onStartupReport: event<StartupReport>()('backend:onStartupReport'),
}

/** The `backend` namespace of the toolchain object: calls into a running backend. */
export const backendCalls = {
  invoke: request(
    'backend:invoke',
    ['pluginId', text],
    ['backendId', maybe(text)],
    ['method', text],
    ['params', maybe(record)],
    ['projectPath', maybe(text)],
    ['timeoutMs', maybe(number)],
  ).gives<Done & { data?: unknown }>(),
}

export const plugins = {
  list: request('plugins:list').gives<PluginListItem[]>(),
  getManifest: request('plugins:getManifest', ['id', text]).gives<PluginManifest | null>(),
  getSettings: request('plugins:getSettings', ['id', text]).gives<PluginSettings>(),
  setSettings: request('plugins:setSettings', ['id', text], ['patch', record]).gives<SettingsWriteResult>(),
  installFromPath: request('plugins:installFromPath', ['path', text]).gives<
    Result<{ plugin: PluginListItem }>
  >(),
  uninstall: request('plugins:uninstall', ['id', text]).gives<Done>(),
  setActive: request('plugins:setActive', ['id', text], ['active', flag]).gives<Done>(),
  /** Null when the program knows of no market. */
  marketList: request('plugins:marketList').gives<Market | null>(),
  marketInstall: request('plugins:marketInstall', ['id', text]).gives<Result<{ plugin: PluginListItem }>>(),
  retryDeps: request('plugins:retryDeps', ['id', text]).gives<RetryDepsResult>(),
  onChanged: changeSignal('plugins:changed'),
  onInstallProgress: event<InstallProgress>()('plugins:installProgress'),
}

export const toolchain = {
  resolve: request('toolchain:resolve', ['projectPath', maybe(text)]).gives<ToolchainInfo>(),
  set: request('toolchain:set', ['projectPath', text], ['pluginId', text]).gives<
    Done & { info?: ToolchainInfo }
  >(),
  status: request('toolchain:status', ['pluginId', text]).gives<Result<ToolchainStatus>>(),
  detect: request('toolchain:detect', ['pluginId', text]).gives<Result<ToolchainStatus>>(),
  setPath: request('toolchain:setPath', ['pluginId', text], ['dir', maybe(text)]).gives<
    Result<ToolchainStatus>
  >(),
  install: request('toolchain:install', ['pluginId', text]).gives<Done>(),
  onStatusChanged: event<ToolchainStatus & { pluginId: string }>()('toolchain:statusChanged'),
  onInstallProgress: event<ToolchainInstallProgress>()('toolchain:installProgress'),
}

export const capability = {
  run: request(
    'capability:run',
    ['cap', text],
    ['params', maybe<CapabilityParams>(record)],
    ['buildId', maybe(text)],
  ).gives<CapabilityResult>(),
}

export const command = {
  invoke: request('command:invoke', ['commandId', text], 'args').gives<CommandResult>(),
}

export const devicePanel = {
  listItems: request(
    'devicePanel:listItems',
    ['selectorId', maybe(text)],
    ['query', maybe(text)],
    ['projectPath', maybe(text)],
    ['pluginId', maybe(text)],
  ).gives<Result<{ items: DeviceItem[] }>>(),
  loadOptions: request(
    'devicePanel:loadOptions',
    'context',
    ['projectPath', maybe(text)],
    ['pluginId', maybe(text)],
  ).gives<Result<{ options: DeviceOption[] }>>(),
  setOption: request(
    'devicePanel:setOption',
    ['name', maybe(text)],
    'value',
    ['projectPath', maybe(text)],
    ['pluginId', maybe(text)],
  ).gives<CapabilityResult>(),
}

export const mcp = {
  getStatus: request('mcp:getStatus').gives<McpStatuses>(),
  authorize: request('mcp:authorize', ['serverName', text]).gives<Result>(),
  testConnection: request('mcp:testConnection', ['config', record]).gives<McpTestResult>(),
  clearAuth: request('mcp:clearAuth', ['serverName', text]).gives<Result>(),
  onStatus: shapedEvent('mcp:status', (payload): McpStatuses => payload?.statuses ?? {}),
}

export const lsp = {
  getPort: request('lsp:getPort').gives<number>(),
  initProject: request('lsp:initProject', ['projectPath', text], ['fqbn', maybe(text)]).gives<Done>(),
  fetchClangd: request('lsp:fetchClangd').gives<void>(),
  cancelClangd: request('lsp:cancelClangd').gives<void>(),
  onClangd: event<ClangdStatus>()('lsp:clangd'),
}
