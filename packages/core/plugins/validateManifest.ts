/**
 * The rules that a plugin manifest must keep, checked once before it is installed. They guard against mistakes, not
 * against hostile plugins, and never object to a key that they do not know. The messages are for the plugin's author.
 */

import { isRecord } from '../json/isRecord.ts'
import { type Fields, fieldsOf } from '../json/jsonFields.ts'
import {
  BACKEND_TYPES,
  CAPABILITY_IDS,
  COMMAND_KINDS,
  COMMAND_PLACEMENTS,
  DEVICE_OPTION_TYPES,
  MQTT_OPS,
  SETTING_TYPES,
  TOOL_TRANSPORTS,
  VIEW_SLOTS,
} from '../types/plugin.ts'
import { isCapabilityId } from './capabilities.ts'
import { BROKER_URL } from './mqttAddress.ts'
import { shapeProblems } from './shapeProblems.ts'

type Report = (problem: string) => void

const PLUGIN_ID = /^[a-z0-9]+(-[a-z0-9]+)*$/
const ELEMENT_ID = /^[a-zA-Z0-9][a-zA-Z0-9._-]*$/
const CONNECTION_NAME = /^[a-zA-Z0-9][a-zA-Z0-9_-]*$/
const CONTEXT_KEY = /^[a-zA-Z0-9_]+$/
const CAPABILITY_TRANSPORTS = ['internal', 'cli', 'grpc', 'http']

/** One message for each problem; none when the manifest is valid. */
export function validateManifest(manifest: Fields): string[] {
  // Several rules walk the same list; what is wrong with its shape is said once.
  const problems = new Set<string>()
  // The messages quote values, and a record with a key of this name cannot be made a text.
  const quotable = JSON.parse(
    JSON.stringify(manifest, (key, value) => (key === 'toString' ? undefined : value)),
  )
  for (const rule of RULES) rule(quotable, (problem) => problems.add(problem))
  return [...new Set([...problems, ...shapeProblems(manifest)])]
}

export function isPluginId(value: unknown): boolean {
  return matches(PLUGIN_ID, value)
}

/** A dependency's name becomes a file's name, so it is one harmless path segment. */
export function isDependencyName(value: unknown): boolean {
  return matches(ELEMENT_ID, value) && !String(value).includes('..')
}

export function isHttpUrl(value: unknown): boolean {
  return matches(/^https?:\/\//i, value)
}

const RULES: ((manifest: Fields, report: Report) => void)[] = [
  checkIdentity,
  checkCapabilities,
  checkTools,
  checkMqttServers,
  checkMqttTools,
  checkBackends,
  checkCommands,
  checkProjectTypes,
  checkActivation,
  checkViews,
  checkDevicePanel,
  checkSettings,
]

function checkIdentity({ id, name, version }: Fields, report: Report): void {
  if (!isPluginId(id)) report('manifest.id 必须为 kebab-case（小写字母/数字/连字符，无下划线）')
  if (!name) report('manifest.name 必填')
  if (!version) report('manifest.version 必填')
}

function checkCapabilities({ capabilities }: Fields, report: Report): void {
  for (const [id, binding] of Object.entries(fieldsOf(capabilities))) {
    if (!isCapabilityId(id))
      report(`capabilities 含未知能力 id「${id}」（必须 ∈ ${CAPABILITY_IDS.join('|')}）`)
    else if (binding) {
      const { transport } = fieldsOf(binding)
      if (isOneOf(CAPABILITY_TRANSPORTS, transport))
        checkBlock(transport, fieldsOf(binding), `capabilities.${id}`, report)
      else report(`capabilities.${id} 未知 transport「${transport}」`)
    }
  }
}

function checkTools({ tools }: Fields, report: Report): void {
  for (const [tool, label] of records(tools, 'tools', report)) {
    const { name, transport } = tool
    if (!name) report(`${label}.name 必填`)
    if (!isOneOf(TOOL_TRANSPORTS, transport)) {
      report(`${label}.transport 未知「${transport}」`)
      continue
    }
    const block = fieldsOf(tool[transport])
    checkBlock(transport, block, label, report)
    if (transport === 'backend' && !block.method) report(`${label}.backend 需 method`)
    if (transport !== 'mqtt') continue
    if (!block.server) report(`${label}.mqtt 需 server`)
    if (!isOneOf(MQTT_OPS, block.op))
      report(`${label}.mqtt.op 未知「${block.op}」（必须 ∈ ${MQTT_OPS.join('|')}）`)
  }
}

function checkMqttServers({ mqttServers, backends }: Fields, report: Report): void {
  const names = new Set<unknown>()
  for (const [{ name, url, topics, afterBackend }, label] of records(mqttServers, 'mqttServers', report)) {
    if (!name) {
      report(`${label}.name 必填`)
      continue
    }
    if (!matches(CONNECTION_NAME, name)) report(`${label}.name 非法「${name}」（须小写字母/数字/中划线）`)
    if (names.has(name)) report(`${label}.name 重复「${name}」`)
    names.add(name)
    if (!url) {
      report(`${label}.url 必填`)
      continue
    }
    if (!matches(BROKER_URL, url)) report(`${label}.url 协议非法「${url}」`)
    for (const [topic, at] of entries(topics, `${label}.topics`, report)) {
      if (!matches(/\S/, topic)) report(`${at} 为空`)
      else if (matches(/#/, topic)) report(`${at} 含 # 通配「${topic}」（宽读，请确认确有必要）`)
    }
    if (
      afterBackend &&
      !records(backends, 'backends', report).some(([{ id }]) => (id || 'default') === afterBackend)
    ) {
      report(`${label}.afterBackend「${afterBackend}」未声明于 backends`)
    }
  }
}

function checkMqttTools({ tools, mqttServers }: Fields, report: Report): void {
  const connections = records(mqttServers, 'mqttServers', report).map(([connection]) => connection)
  for (const [tool, label] of records(tools, 'tools', report)) {
    const { server, op } = fieldsOf(tool.mqtt)
    if (tool.transport !== 'mqtt' || !server) continue
    const connection = connections.find(({ name }) => name === server)
    if (!connection) report(`${label}.mqtt.server「${server}」未声明于 mqttServers`)
    else if ((op === 'publish' || op === 'request') && !isFilledList(connection.allowedPublishTopics)) {
      report(
        `${label}.mqtt 连接「${server}」未声明 allowedPublishTopics（publish/request 被 fail-closed 拒绝）`,
      )
    }
  }
}

function checkBackends({ backends }: Fields, report: Report): void {
  for (const [{ type, command }, label] of records(backends, 'backends', report)) {
    if (!isOneOf(BACKEND_TYPES, type)) report(`${label}.type 未知「${type}」`)
    if (!command) report(`${label}.command 必填`)
  }
}

function checkCommands({ commands }: Fields, report: Report): void {
  for (const [command, label] of records(commands, 'commands', report)) checkCommand(command, label, report)
}

function checkProjectTypes({ projectTypes }: Fields, report: Report): void {
  for (const [{ id, scaffold, capabilities }, label] of records(projectTypes, 'projectTypes', report)) {
    if (!matches(ELEMENT_ID, id)) report(`${label}.id 非法「${id}」`)
    for (const [{ file }, at] of records(scaffold, `${label}.scaffold`, report)) {
      if (!isSafePath(file)) report(`${at}.file 非法「${file ?? ''}」`)
    }
    for (const [capability] of entries(capabilities, `${label}.capabilities`, report)) {
      if (!isCapabilityId(capability)) report(`${label}.capabilities 未知「${capability}」`)
    }
  }
}

function checkActivation({ activation }: Fields, report: Report): void {
  for (const [type, label] of entries(fieldsOf(activation).projectTypes, 'activation.projectTypes', report)) {
    if (!matches(ELEMENT_ID, type)) report(`${label} 非法「${type ?? ''}」`)
  }
}

function checkViews({ views }: Fields, report: Report): void {
  for (const [{ id, slot, type, entry, events }, label] of records(views, 'views', report)) {
    if (!id) report(`${label}.id 必填`)
    if (!isOneOf(VIEW_SLOTS, slot)) report(`${label}.slot 未知「${slot}」`)
    if (type !== 'webview') report(`${label}.type 未知「${type}」`)
    else if (!entry) report(`${label}.entry 必填`)
    if (events && !Array.isArray(events)) report(`${label}.events 必须为字符串数组`)
  }
}

function checkDevicePanel({ devicePanel }: Fields, report: Report): void {
  if (!devicePanel) return
  const { id, selectors, optionLoader, optionSet, options, actions, detailView } = fieldsOf(devicePanel)
  if (!id) report('devicePanel.id 必填')
  if (!isFilledList(selectors)) report('devicePanel.selectors 至少一个')
  else
    for (const [selector, label] of records(selectors, 'devicePanel.selectors', report))
      checkSelector(selector, label, report)
  if (optionLoader) checkBinding(optionLoader, 'devicePanel.optionLoader', report)
  if (optionSet) checkBinding(optionSet, 'devicePanel.optionSet', report)
  for (const [option, label] of records(options, 'devicePanel.options', report))
    checkOption(option, label, report)
  for (const [action, label] of records(actions, 'devicePanel.actions', report)) {
    checkCommand(action, label, report)
    if (action.placement !== 'device-panel.action') report(`${label}.placement 必须为 device-panel.action`)
  }
  if (!detailView) return
  const { type, entry } = fieldsOf(detailView)
  if (type !== 'webview') report('devicePanel.detailView.type 必须为 webview')
  if (!isSafePath(entry)) report('devicePanel.detailView.entry 必填且路径安全')
}

function checkSelector({ id, title, source, key, when }: Fields, label: string, report: Report): void {
  if (!matches(ELEMENT_ID, id)) report(`${label}.id 非法「${id}」`)
  if (!title) report(`${label}.title 必填`)
  checkBinding(source, `${label}.source`, report)
  if (key && !matches(CONTEXT_KEY, key)) report(`${label}.key 非法「${key}」`)
  if (when && typeof when !== 'string') report(`${label}.when 必须为字符串`)
}

function checkOption({ id, title, type, get, set }: Fields, label: string, report: Report): void {
  if (!id) report(`${label}.id 必填`)
  if (!title) report(`${label}.title 必填`)
  if (type && !isOneOf(DEVICE_OPTION_TYPES, type)) report(`${label}.type 未知「${type}」`)
  if (get) checkBinding(get, `${label}.get`, report)
  if (set) checkBinding(set, `${label}.set`, report)
}

function checkSettings({ settings: groups }: Fields, report: Report): void {
  for (const [{ id, title, settings }, label] of records(groups, 'settings', report)) {
    if (!matches(ELEMENT_ID, id)) report(`${label}.id 非法「${id}」`)
    if (!title) report(`${label}.title 必填`)
    for (const [setting, at] of records(settings, `${label}.settings`, report))
      checkSetting(setting, at, report)
  }
}

function checkSetting(
  { key, title, type, options, default: initial }: Fields,
  label: string,
  report: Report,
): void {
  if (!matches(ELEMENT_ID, key)) report(`${label}.key 非法点路径「${key}」`)
  if (!title) report(`${label}.title 必填`)
  if (!isOneOf(SETTING_TYPES, type))
    report(`${label}.type 未知「${type}」（必须 ∈ ${SETTING_TYPES.join('|')}）`)
  if (type === 'select' && !isFilledList(options)) report(`${label}.select 必须提供 options 选项列表`)
  if ((type === 'url' || type === 'urlArray') && initial && ![initial].flat().every(isHttpUrl)) {
    report(`${label}.url 默认值必须为合法 http(s):// URL`)
  }
}

function checkCommand(command: Fields, label: string, report: Report): void {
  const { id, title, kind, placement, filePattern, transport, view } = command
  if (!matches(ELEMENT_ID, id)) report(`${label}.id 非法「${id}」`)
  if (!title) report(`${label}.title 必填`)
  if (!isOneOf(COMMAND_KINDS, kind)) report(`${label}.kind 未知「${kind}」`)
  if (!isOneOf(COMMAND_PLACEMENTS, placement)) report(`${label}.placement 未知「${placement}」`)
  if (filePattern && !isRegularExpression(filePattern))
    report(`${label}.filePattern 非法正则「${filePattern}」`)
  if (kind === 'open-view' && !view) report(`${label}.open-view 需 view`)
  if (kind !== 'action') return
  if (!isOneOf(TOOL_TRANSPORTS, transport)) {
    report(`${label}.action 需 transport（grpc/cli/http/mcp/internal/mqtt）`)
    return
  }
  const block = fieldsOf(command[transport])
  if (transport === 'http' && !isHttpUrl(block.url)) report(`${label}.http.url 必须为 http(s)://`)
  else if (transport === 'mqtt' && !(block.server && isOneOf(MQTT_OPS, block.op))) {
    report(`${label}.mqtt 需 server + op（${MQTT_OPS.join('/')}）`)
  } else checkBlock(transport, block, label, report)
}

function checkBinding(binding: unknown, label: string, report: Report): void {
  if (!isRecord(binding)) report(`${label} 必须为对象`)
  else if (!isOneOf(TOOL_TRANSPORTS, binding.transport))
    report(`${label}.transport 未知「${binding.transport}」`)
  else checkBlock(binding.transport, binding, label, report)
}

/** What a transport needs wherever it is used: in tools, commands and flat bindings. */
function checkBlock(transport: string, block: Fields, label: string, report: Report): void {
  if ((transport === 'internal' || transport === 'grpc') && !(block.service && block.method)) {
    report(`${label}.${transport} 需 service + method`)
  }
  if (transport === 'cli' && !hasCliCommand(block))
    report(`${label}.cli.command 或 cli.steps 至少一组非空命令`)
  if (transport === 'http' && !isHttpUrl(block.url)) report(`${label}.http.url 必须为 http(s):// 开头`)
  if (transport === 'mcp' && !(block.server && block.tool)) report(`${label}.mcp 需 server + tool`)
}

function hasCliCommand({ command, steps }: Fields): boolean {
  return (
    isFilledList(command) ||
    (isFilledList(steps) && steps.every((step) => isFilledList(fieldsOf(step).command)))
  )
}

/** The entries of an optional list, each with its label. */
function entries(list: unknown, label: string, report: Report): [entry: unknown, label: string][] {
  if (Array.isArray(list)) return list.map((entry, index) => [entry, `${label}[${index}]`])
  if (list !== undefined && list !== null) report(`${label} 必须为数组`)
  return []
}

/** The same for a list of records. */
function records(list: unknown, label: string, report: Report): [entry: Fields, label: string][] {
  return entries(list, label, report).flatMap(([entry, at]) => {
    if (isRecord(entry)) return [[entry, at]]
    report(`${at} 必须为对象`)
    return []
  })
}

function matches(pattern: RegExp, value: unknown): boolean {
  return typeof value === 'string' && pattern.test(value)
}

function isOneOf<Member>(members: readonly Member[], value: unknown): value is Member {
  return members.some((member) => member === value)
}

function isFilledList(value: unknown): value is unknown[] {
  return Array.isArray(value) && value.length > 0
}

/** A relative path that cannot leave the folder it starts in. */
function isSafePath(value: unknown): boolean {
  return matches(/./, value) && !matches(/\.\.|^[a-z]:[\\/]|^[\\/]/i, value)
}

function isRegularExpression(value: unknown): boolean {
  try {
    new RegExp(String(value))
    return true
  } catch {
    return false
  }
}
