/**
 * The plugin manifest, `plugin.json`: everything a plugin adds to the workbench. It is validated once, at
 * installation, and stored whole; keys that are not named here stay in place.
 */

/** The plugin that ships with the program and serves Arduino projects. */
export const ARDUINO_PLUGIN_ID = 'arduino-cli-toolchain'

export const SHIPPED_PLUGIN_IDS: readonly string[] = [ARDUINO_PLUGIN_ID, 'dev']

/** What the workbench asks of a toolchain without naming a tool. */
export const CAPABILITY_IDS = [
  'compile',
  'upload',
  'flash',
  'debug',
  'board-manage',
  'board-select',
  'library-manage',
  'platform-install',
] as const
export const COMMAND_PLACEMENTS = [
  'plugin.panel',
  'sidebar.board.header',
  'sidebar.library.header',
  'panel.header',
  'context.menu',
  'device-panel.action',
] as const
export const COMMAND_KINDS = ['action', 'open-view'] as const
export const TOOL_TRANSPORTS = ['grpc', 'cli', 'http', 'mcp', 'internal', 'backend', 'mqtt'] as const
export const BACKEND_TYPES = ['grpc', 'process', 'http', 'stdio'] as const
export const MQTT_OPS = ['publish', 'request', 'collect', 'read_state', 'status'] as const
/** Of a tool's parameters, in JSON Schema. */
export const PARAMETER_TYPES = ['object', 'array', 'string', 'number', 'integer', 'boolean']
export const SETTING_TYPES = ['string', 'number', 'boolean', 'select', 'url', 'urlArray', 'password'] as const
export const VIEW_SLOTS = ['sidebar', 'activitybar', 'panel'] as const
export const DEVICE_OPTION_TYPES = ['select', 'text', 'number', 'boolean'] as const

export type CapabilityId = (typeof CAPABILITY_IDS)[number]
export type CommandPlacement = (typeof COMMAND_PLACEMENTS)[number]
export type ToolTransport = (typeof TOOL_TRANSPORTS)[number]
export type BackendType = (typeof BACKEND_TYPES)[number]

export interface PluginManifest {
  /** Lower-case words joined by single hyphens; names the plugin's folder and prefixes its tools and commands. */
  id: string
  name: string
  version: string
  description?: string
  developer?: string
  icon?: string
  category?: string
  /** `null` declares a capability that one of the plugin's tools serves. The list is the older, free-text form. */
  capabilities?: Partial<Record<CapabilityId, CapabilityBinding | null>> | string[]
  tools?: PluginTool[]
  commands?: PluginCommand[]
  views?: PluginView[]
  devicePanel?: DevicePanel
  settings?: PluginSettingsGroup[]
  backends?: PluginBackend[]
  dependencies?: PluginDependency[]
  mcpServers?: PluginMCPServer[]
  mqttServers?: PluginMQTTServer[]
  skills?: PluginSkill[]
  projectTypes?: PluginProjectType[]
  /** Opening a project of one of these types switches the plugin on until the program ends. */
  activation?: { projectTypes?: string[] }
  projectDetection?: ProjectDetection
  detection?: ToolchainDetection
  installer?: ToolchainInstaller
  /** Board-manager index addresses for the Arduino CLI, in force while the plugin is active. */
  environment?: { arduino?: { additionalUrls?: string[] } }
}

export interface InternalBlock {
  service: string
  method: string
}

export interface CliStep {
  command?: string[]
  cwd?: string
  env?: Record<string, string>
  timeoutMs?: number
  successCodes?: number[]
  detached?: boolean
}

export interface CliBlock extends CliStep {
  steps?: CliStep[]
  stream?: boolean
  streamChannel?: string
  pty?: boolean
  pauseSerialPort?: boolean
  parse?: 'text' | 'json' | { type: 'json'; pick?: string } | { type: 'lines'; limit?: number }
  maxOutput?: number
  /** Path template of an image that the command produces. */
  imageOutput?: string
  /** A label for the plugin's details. */
  service?: string
}

export interface GrpcBlock {
  service: string
  method: string
  backendId?: string
  proto?: string
  argMap?: Record<string, string>
  response?: { field?: string; join?: string }
}

export interface HttpBlock {
  url: string
  method?: string
  headers?: Record<string, string>
  query?: Record<string, string>
  timeoutMs?: number
  jsonBody?: boolean
  bodyMap?: Record<string, string>
  parse?: 'text' | 'json' | { type: 'json'; pick?: string }
}

export interface McpBlock {
  server: string
  tool: string
}

export interface BackendBlock {
  backendId?: string
  method: string
  timeoutMs?: number
}

export interface PluginMqttTool {
  server: string
  op: (typeof MQTT_OPS)[number]
  topic?: string
  topicArg?: string
  template?: string
  payloadArg?: string
  qos?: number
  retain?: boolean
  responseTopic?: string
  responseMatchPath?: string
  responseMatchCommandPath?: string
  sequenceField?: string
  responseTimeoutMs?: number
  maxMessages?: number
  timeoutMs?: number
  format?: 'json'
  filter?: { path?: string; valueArg?: string; equals?: unknown; regex?: string }
}

/** How tools and commands say what to run: `transport` names the block that is used. */
export interface TransportBlocks {
  internal?: InternalBlock
  cli?: CliBlock
  grpc?: GrpcBlock
  http?: HttpBlock
  mcp?: McpBlock
  backend?: BackendBlock
  mqtt?: PluginMqttTool
}

/** The flat form of capabilities and device panels: the transport and its block's fields on one level. */
export type CapabilityBinding = {
  [Transport in ToolTransport]: { transport: Transport } & NonNullable<TransportBlocks[Transport]>
}[ToolTransport] & {
  /** On `compile`: the form of the compiler's output, such as "avr-gcc". */
  output?: string
}

export interface PluginTool extends TransportBlocks {
  name: string
  /** Its first line is the tool's label in the chat. */
  description?: string
  parameters?: Record<string, unknown>
  /** "query" lets the tool run beside others; anything else counts as "modify". */
  category?: string
  projectTypes?: string[]
  transport: ToolTransport
}

export interface PluginCommand extends TransportBlocks {
  id: string
  title: string
  icon?: string
  kind: (typeof COMMAND_KINDS)[number]
  placement: CommandPlacement
  view?: string
  filePattern?: string
  when?: string
  hidden?: boolean
  transport?: ToolTransport
  stream?: boolean
}

export interface PluginView {
  id: string
  title?: string
  icon?: string
  slot: (typeof VIEW_SLOTS)[number]
  type: 'webview'
  entry: string
  /** Event channels that are forwarded to the view. */
  events?: string[]
}

export interface DeviceSelector {
  id: string
  title: string
  source: CapabilityBinding
  /** Under which the choice is passed on: "fqbn" or "board" marks the board selector, "port" the port selector. */
  key?: string
  when?: string
  placeholder?: string
  searchable?: boolean
  /** Id of the panel's action that runs after a choice. */
  onSelect?: string
}

export interface DevicePanelOption {
  id: string
  title: string
  type?: (typeof DEVICE_OPTION_TYPES)[number]
  get?: CapabilityBinding
  set?: CapabilityBinding
}

export interface DevicePanel {
  id: string
  title?: string
  selectors: DeviceSelector[]
  optionLoader?: CapabilityBinding
  optionSet?: CapabilityBinding
  options?: DevicePanelOption[]
  actions?: PluginCommand[]
  detailView?: { type: 'webview'; entry: string }
}

export interface PluginSettingsGroup {
  id: string
  title: string
  settings?: PluginSetting[]
}

export interface PluginSetting {
  /** A dotted path into the plugin's settings record. */
  key: string
  title: string
  type: (typeof SETTING_TYPES)[number]
  default?: unknown
  options?: { value: unknown; label?: string }[]
  placeholder?: string
  description?: string
  /** A change restarts the plugin's own backends, and the Arduino CLI's daemon with a fresh configuration. */
  restartRequired?: boolean
}

export interface PluginBackend {
  /** "default" when absent. */
  id?: string
  type: BackendType
  command: string
  args?: string[]
  env?: Record<string, string>
  cwd?: string
  /** 0 picks a free port; 50051 when absent. */
  port?: number
  readiness?: { kind?: string; timeoutMs?: number }
  autoStart?: boolean
  basePath?: string
  rpc?: string
}

export interface DependencyDownload {
  /** A public address over HTTPS, as an installer's is. */
  url?: string
  mirrorUrl?: string
  /** Required with `url`. */
  sha256?: string
}

/** A program that is installed to `plugins/bin/<name>`. */
export interface PluginDependency extends DependencyDownload {
  name: string
  /** A local file in place of a download; a relative path starts at the plugin's folder. */
  path?: string
  /** The file is a ZIP or gzipped tar archive, to be unpacked. */
  unzip?: boolean
  /** Downloads by system and processor, as Node.js names them: "linux-x64", "darwin-arm64". */
  platforms?: Record<string, DependencyDownload>
}

export interface PluginMCPServer {
  name: string
  command?: string
  args?: string[]
  env?: Record<string, unknown>
  autoApprove?: boolean
}

export interface PluginMQTTServer {
  name: string
  url: string
  topics?: string[]
  snapshotTopics?: string[]
  allowedPublishTopics?: string[]
  afterBackend?: string
  username?: string
  password?: string
  clientId?: string
  tls?: { ca?: string; cert?: string; key?: string; rejectUnauthorized?: boolean; servername?: string }
  allowInsecure?: boolean
  keepalive?: number
  clean?: boolean
  qos?: number
  autoConnect?: boolean
  buffer?: { maxMessages?: number; maxBytes?: number; ttlMs?: number; snapshotMaxBytes?: number }
}

export interface PluginSkill {
  name: string
  description?: string
  prompt?: string
}

export interface PluginProjectType {
  id: string
  title?: string
  icon?: string
  description?: string
  capabilities?: CapabilityId[]
  /** "{name}" stands for the project's name; in `content`, "{pluginDir}" for the plugin's folder. */
  scaffold?: { file: string; content?: string }[]
}

/** How a project folder is recognised as the plugin's; one matching marker suffices. */
export interface ProjectDetection {
  type?: string
  markers?: { file?: string; contains?: string }[]
}

/** Where an installation of the plugin's toolchain may be found. */
export interface ToolchainDetection {
  /** A file that every valid installation holds. */
  validateFile?: string
  envVars?: string[]
  installerJson?: {
    paths?: string[]
    entriesKey?: string
    selectedKey?: string
    pathField?: string
    toolsPathField?: string
    pythonField?: string
  }
  pathGlobs?: string[]
  portable?: { depName?: string }
  derive?: { toolsPath?: string; pythonEnv?: string; exportPathFrom?: string }
  pythonExe?: string
}

export interface ToolchainInstaller {
  url?: string
  unzip?: boolean
  fileName?: string
  fileNamePattern?: string
  depName?: string
  silentArgs?: string[]
  args?: string[]
  sha256?: string
}
