/**
 * The rules that a plugin manifest must keep, checked once before it is installed. They guard against mistakes, not
 * against hostile plugins, and never object to a key that they do not know. The messages are for the plugin's author.
 */

import { type Language, textLookup } from '../i18n/lookup.ts'
import { manifestTexts } from '../i18n/texts/manifestTexts.ts'
import { isRecord } from '../json/isRecord.ts'
import { type Fields, fieldsOf } from '../json/jsonFields.ts'
import { mapValues } from '../json/mapValues.ts'
import {
  BACKEND_TYPES,
  CAPABILITY_IDS,
  COMMAND_KINDS,
  COMMAND_PLACEMENTS,
  DEVICE_OPTION_TYPES,
  MQTT_OPS,
  PARAMETER_TYPES,
  SETTING_TYPES,
  TOOL_TRANSPORTS,
  VIEW_SLOTS,
} from '../types/plugin.ts'
import { isCapabilityId } from './capabilities.ts'
import { checkDetails, checkShapes, type Report } from './checkShapes.ts'
import { BROKER_URL } from './mqttAddress.ts'

const PLUGIN_ID = /^[a-z0-9]+(-[a-z0-9]+)*$/
const ELEMENT_ID = /^[a-zA-Z0-9][a-zA-Z0-9._-]*$/
const VERSION = /^\d+(\.\d+)*([-+].+)?$/
const CONNECTION_NAME = /^[a-zA-Z0-9][a-zA-Z0-9_-]*$/
const CONTEXT_KEY = /^[a-zA-Z0-9_]+$/
const CAPABILITY_TRANSPORTS = ['internal', 'cli', 'grpc', 'http']

const describe = textLookup(manifestTexts)

/** One message for each problem; none when the manifest is valid. */
export const validateManifest = (manifest: Fields, language: Language): string[] =>
  problemsOf(manifest, language, checkShapes)

/** The same for a plugin's author, who also hears of what readers would pass over in silence. */
export const examineManifest = (manifest: Fields, language: Language): string[] =>
  problemsOf(manifest, language, checkUnread, checkShapes, checkDetails)

function problemsOf(
  manifest: Fields,
  language: Language,
  ...checks: ((manifest: Fields, report: Report) => void)[]
): string[] {
  // Several rules walk the same list; what is wrong with its shape is said once.
  const problems = new Set<string>()
  const report: Report = (problem, at, values = {}) => {
    const found = describe(kindOf(values.value), language)
    problems.add(describe(problem, language, { at, found, ...mapValues(values, quote) }))
  }
  for (const check of [...RULES, ...checks]) check(manifest, report)
  return [...problems]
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
  if (!isPluginId(id)) report('kebabCase', 'manifest.id')
  if (!name) report('required', 'manifest.name')
  if (!version) report('required', 'manifest.version')
}

function checkCapabilities({ capabilities }: Fields, report: Report): void {
  for (const [id, binding] of Object.entries(fieldsOf(capabilities))) {
    if (!isCapabilityId(id))
      report('unknownCapability', 'capabilities', { value: id, allowed: CAPABILITY_IDS.join('|') })
    else if (binding) {
      const { transport } = fieldsOf(binding)
      if (checkOneOf(CAPABILITY_TRANSPORTS, transport, `capabilities.${id}.transport`, report))
        checkBlock(transport, fieldsOf(binding), `capabilities.${id}`, report)
    }
  }
}

function checkTools({ tools }: Fields, report: Report): void {
  for (const [tool, label] of records(tools, 'tools', report)) {
    const { name, transport } = tool
    if (!name) report('required', `${label}.name`)
    if (!checkOneOf(TOOL_TRANSPORTS, transport, `${label}.transport`, report)) continue
    const block = fieldsOf(tool[transport])
    checkBlock(transport, block, `${label}.${transport}`, report)
    if (transport === 'backend' && !block.method) report('needs', `${label}.backend`, { what: 'method' })
    if (transport !== 'mqtt') continue
    if (!block.server) report('needs', `${label}.mqtt`, { what: 'server' })
    checkOneOf(MQTT_OPS, block.op, `${label}.mqtt.op`, report)
  }
}

function checkMqttServers({ mqttServers, backends }: Fields, report: Report): void {
  const names = new Set<unknown>()
  for (const [{ name, url, topics, afterBackend }, label] of records(mqttServers, 'mqttServers', report)) {
    if (!name) {
      report('required', `${label}.name`)
      continue
    }
    if (!matches(CONNECTION_NAME, name)) report('invalidName', `${label}.name`, { value: name })
    if (name && names.has(name)) report('repeated', `${label}.name`, { value: name })
    names.add(name)
    if (!url) {
      report('required', `${label}.url`)
      continue
    }
    if (!matches(BROKER_URL, url)) report('invalidScheme', `${label}.url`, { value: url })
    for (const [topic, at] of entries(topics, `${label}.topics`, report)) {
      if (!matches(/\S/, topic)) report('empty', at)
      else if (matches(/#/, topic)) report('wildcard', at, { value: topic })
    }
    if (
      afterBackend &&
      !records(backends, 'backends', report).some(([{ id }]) => (id || 'default') === afterBackend)
    ) {
      report('undeclared', `${label}.afterBackend`, { value: afterBackend, list: 'backends' })
    }
  }
}

function checkMqttTools({ tools, mqttServers }: Fields, report: Report): void {
  const connections = records(mqttServers, 'mqttServers', report).map(([connection]) => connection)
  for (const [tool, label] of records(tools, 'tools', report)) {
    const { server, op } = fieldsOf(tool.mqtt)
    if (tool.transport !== 'mqtt' || !server) continue
    const connection = connections.find(({ name }) => name === server)
    if (!connection) report('undeclared', `${label}.mqtt.server`, { value: server, list: 'mqttServers' })
    else if ((op === 'publish' || op === 'request') && !isFilledList(connection.allowedPublishTopics)) {
      report('cannotPublish', `${label}.mqtt`, { value: server })
    }
  }
}

function checkBackends({ backends }: Fields, report: Report): void {
  for (const [{ type, command }, label] of records(backends, 'backends', report)) {
    checkOneOf(BACKEND_TYPES, type, `${label}.type`, report)
    if (!command) report('required', `${label}.command`)
  }
}

function checkCommands({ commands }: Fields, report: Report): void {
  for (const [command, label] of records(commands, 'commands', report)) checkCommand(command, label, report)
}

function checkProjectTypes({ projectTypes }: Fields, report: Report): void {
  for (const [{ id, scaffold, capabilities }, label] of records(projectTypes, 'projectTypes', report)) {
    checkId(id, `${label}.id`, report)
    for (const [{ file }, at] of records(scaffold, `${label}.scaffold`, report)) {
      if (!isSafePath(file)) report(file ? 'invalidPath' : 'required', `${at}.file`, { value: file })
    }
    for (const [capability] of entries(capabilities, `${label}.capabilities`, report))
      checkOneOf(CAPABILITY_IDS, capability, `${label}.capabilities`, report)
  }
}

function checkActivation({ activation }: Fields, report: Report): void {
  for (const [type, label] of entries(fieldsOf(activation).projectTypes, 'activation.projectTypes', report)) {
    checkId(type, label, report)
  }
}

function checkViews({ views }: Fields, report: Report): void {
  for (const [{ id, slot, type, entry, events }, label] of records(views, 'views', report)) {
    if (!id) report('required', `${label}.id`)
    checkOneOf(VIEW_SLOTS, slot, `${label}.slot`, report)
    if (checkOneOf(['webview'], type, `${label}.type`, report) && !entry) report('required', `${label}.entry`)
    if (events && !Array.isArray(events)) report('notTexts', `${label}.events`, { value: events })
  }
}

function checkDevicePanel({ devicePanel }: Fields, report: Report): void {
  if (!devicePanel) return
  const { id, selectors, optionLoader, optionSet, options, actions, detailView } = fieldsOf(devicePanel)
  if (!id) report('required', 'devicePanel.id')
  if (!isFilledList(selectors)) report('needsOne', 'devicePanel.selectors')
  else
    for (const [selector, label] of records(selectors, 'devicePanel.selectors', report))
      checkSelector(selector, label, report)
  if (optionLoader) checkBinding(optionLoader, 'devicePanel.optionLoader', report)
  if (optionSet) checkBinding(optionSet, 'devicePanel.optionSet', report)
  for (const [option, label] of records(options, 'devicePanel.options', report))
    checkOption(option, label, report)
  for (const [action, label] of records(actions, 'devicePanel.actions', report)) {
    checkCommand(action, label, report)
    if (action.placement !== 'device-panel.action')
      report('mustBe', `${label}.placement`, { what: 'device-panel.action' })
  }
  if (!detailView) return
  const { type, entry } = fieldsOf(detailView)
  if (type !== 'webview') report('mustBe', 'devicePanel.detailView.type', { what: 'webview' })
  if (!isSafePath(entry)) report('needsSafePath', 'devicePanel.detailView.entry')
}

function checkSelector({ id, title, source, key, when }: Fields, label: string, report: Report): void {
  checkId(id, `${label}.id`, report)
  if (!title) report('required', `${label}.title`)
  checkBinding(source, `${label}.source`, report)
  if (key && !matches(CONTEXT_KEY, key)) report('invalidContextKey', `${label}.key`, { value: key })
  if (when && typeof when !== 'string') report('notText', `${label}.when`, { value: when })
}

function checkOption({ id, title, type, get, set }: Fields, label: string, report: Report): void {
  if (!id) report('required', `${label}.id`)
  if (!title) report('required', `${label}.title`)
  if (type) checkOneOf(DEVICE_OPTION_TYPES, type, `${label}.type`, report)
  if (get) checkBinding(get, `${label}.get`, report)
  if (set) checkBinding(set, `${label}.set`, report)
}

function checkSettings({ settings: groups }: Fields, report: Report): void {
  for (const [{ id, title, settings, key }, label] of records(groups, 'settings', report)) {
    if (key && !id && !settings) {
      report('needsGroup', label)
      continue
    }
    checkId(id, `${label}.id`, report)
    if (!title) report('required', `${label}.title`)
    for (const [setting, at] of records(settings, `${label}.settings`, report))
      checkSetting(setting, at, report)
  }
}

/** What nobody would find: settings and parameters one level too high, a second tool of a name, an absent backend. */
function checkUnread({ version, settings: groups, tools, backends }: Fields, report: Report): void {
  if (version && !VERSION.test(String(version))) report('notVersion', 'manifest.version', { value: version })
  for (const [group, label] of records(groups, 'settings', report))
    if (!group.settings) report('needsGroup', label)
  const served = records(backends, 'backends', report).flatMap(([{ id, type }]): unknown[] =>
    type === 'stdio' ? [id || 'default'] : [],
  )
  const names = new Set<unknown>()
  for (const [{ name, transport, backend, parameters }, label] of records(tools, 'tools', report)) {
    if (names.has(name)) report('repeated', `${label}.name`, { value: name })
    names.add(name)
    const backendId = fieldsOf(backend).backendId || 'default'
    if (transport === 'backend' && !served.includes(backendId))
      report('undeclared', `${label}.backend.backendId`, { value: backendId, list: 'backends (stdio)' })
    const { properties, $ref, type: _, ...others } = fieldsOf(parameters)
    const isParameter = (value: unknown) => isRecord(value) || isOneOf(PARAMETER_TYPES, value)
    if (!properties && !$ref && Object.values(others).some(isParameter))
      report('needs', `${label}.parameters`, { what: '{"type": "object", "properties": { … }}' })
  }
}

function checkSetting(
  { key, title, type, options, default: initial }: Fields,
  label: string,
  report: Report,
): void {
  if (!matches(ELEMENT_ID, key)) report(key ? 'invalidKey' : 'required', `${label}.key`, { value: key })
  if (!title) report('required', `${label}.title`)
  checkOneOf(SETTING_TYPES, type, `${label}.type`, report)
  if (type === 'select' && !isFilledList(options)) report('needsOptions', `${label}.select`)
  if ((type === 'url' || type === 'urlArray') && initial && ![initial].flat().every(isHttpUrl)) {
    report('invalidDefault', `${label}.url`)
  }
}

function checkCommand(command: Fields, label: string, report: Report): void {
  const { id, title, kind, placement, filePattern, transport, view } = command
  checkId(id, `${label}.id`, report)
  if (!title) report('required', `${label}.title`)
  checkOneOf(COMMAND_KINDS, kind, `${label}.kind`, report)
  checkOneOf(COMMAND_PLACEMENTS, placement, `${label}.placement`, report)
  if (filePattern && !isRegularExpression(filePattern))
    report('invalidPattern', `${label}.filePattern`, { value: filePattern })
  if (kind === 'open-view' && !view) report('required', `${label}.view`)
  if (kind !== 'action' || !checkOneOf(TOOL_TRANSPORTS, transport, `${label}.transport`, report)) return
  const block = fieldsOf(command[transport])
  if (transport === 'http' && !isHttpUrl(block.url))
    report('mustBe', `${label}.http.url`, { what: 'http(s)://' })
  else if (transport === 'mqtt' && !(block.server && isOneOf(MQTT_OPS, block.op))) {
    report('needsServerAndOp', `${label}.mqtt`, { allowed: MQTT_OPS.join('/') })
  } else checkBlock(transport, block, `${label}.${transport}`, report)
}

function checkBinding(binding: unknown, label: string, report: Report): void {
  if (binding === undefined) report('required', label)
  else if (!isRecord(binding)) report('notRecord', label, { value: binding })
  else if (checkOneOf(TOOL_TRANSPORTS, binding.transport, `${label}.transport`, report))
    checkBlock(binding.transport, binding, label, report)
}

/** What a transport needs wherever it is used: in the block of a tool or a command, and in a flat binding. */
function checkBlock(transport: string, block: Fields, label: string, report: Report): void {
  if ((transport === 'internal' || transport === 'grpc') && !(block.service && block.method)) {
    report('needs', label, { what: 'service + method' })
  }
  if (transport === 'cli' && !hasCliCommand(block)) report('needsCommand', label)
  if (transport === 'http' && !isHttpUrl(block.url)) report('notHttp', `${label}.url`)
  if (transport === 'mcp' && !(block.server && block.tool)) report('needs', label, { what: 'server + tool' })
}

/** Answers whether it is one of them. */
function checkOneOf<Member extends string>(
  members: readonly Member[],
  value: unknown,
  label: string,
  report: Report,
): value is Member {
  if (isOneOf(members, value)) return true
  report(value ? 'notOneOf' : 'requiredOneOf', label, { value, allowed: members.join('|') })
  return false
}

function checkId(id: unknown, label: string, report: Report): void {
  if (!matches(ELEMENT_ID, id)) report(id ? 'invalidId' : 'required', label, { value: id })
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
  if (list !== undefined && list !== null) report('notList', label, { value: list })
  return []
}

/** The same for a list of records. */
function records(list: unknown, label: string, report: Report): [entry: Fields, label: string][] {
  return entries(list, label, report).flatMap(([entry, at]) => {
    if (isRecord(entry)) return [[entry, at]]
    report('notRecord', at, { value: entry })
    return []
  })
}

const quote = (value: unknown) => (typeof value === 'string' ? value : (JSON.stringify(value) ?? ''))

function kindOf(value: unknown): 'string' | 'number' | 'boolean' | 'list' | 'object' | 'null' {
  if (Array.isArray(value)) return 'list'
  const kind = value === null ? 'null' : typeof value
  return kind === 'string' || kind === 'number' || kind === 'boolean' || kind === 'object' ? kind : 'null'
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
