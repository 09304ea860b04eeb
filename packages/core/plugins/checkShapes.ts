/** The kinds of a manifest's values. Its readers, the page among them, trust them, so none may be of another kind. */
import type { manifestTexts } from '../i18n/texts/manifestTexts.ts'
import { isRecord } from '../json/isRecord.ts'

/** Notes a problem at a place in the manifest, with the values that its text quotes. */
export type Report = (
  problem: keyof typeof manifestTexts,
  at: string,
  values?: Record<string, unknown>,
) => void

/** A "word" is a text or a number, such as a baud rate on a command line. The key "*" stands for every key. */
type Shape = 'text' | 'word' | 'number' | 'flag' | [Shape] | { [key: string]: Shape }

const all =
  <Kind extends Shape>(kind: Kind) =>
  (...keys: string[]) =>
    Object.fromEntries(keys.map((key) => [key, kind]))
const [texts, numbers, flags] = [all('text'), all('number'), all('flag')]

const words: Shape = { '*': 'word' }
const cliStep = {
  command: ['word'],
  cwd: 'text',
  env: words,
  timeoutMs: 'number',
  successCodes: ['number'],
} satisfies Shape
const blocks = {
  internal: texts('service', 'method'),
  cli: { ...cliStep, ...texts('streamChannel', 'imageOutput', 'service'), steps: [cliStep] },
  grpc: {
    ...texts('service', 'method', 'backendId', 'proto'),
    argMap: words,
    response: texts('field', 'join'),
  },
  http: { ...texts('url', 'method'), headers: words, query: words, bodyMap: words, timeoutMs: 'number' },
  mcp: texts('server', 'tool'),
  backend: { ...texts('backendId', 'method'), timeoutMs: 'number' },
  mqtt: {
    ...texts('server', 'topic', 'template', 'responseTopic'),
    filter: texts('path', 'valueArg', 'regex'),
  },
} satisfies Shape
const flatBinding: Shape = Object.assign({}, ...Object.values(blocks))
const command = { ...texts('title', 'icon', 'view', 'filePattern', 'when'), ...blocks }
const download = texts('url', 'mirrorUrl', 'sha256')
const setting = {
  ...texts('title', 'description', 'placeholder'),
  options: [{ label: 'word' }],
} satisfies Shape

const IDENTITY: Shape = { ...texts('name', 'description', 'developer', 'icon', 'category'), version: 'word' }

const CONTENTS = {
  tools: [
    {
      ...texts('name', 'description'),
      parameters: { properties: {}, required: ['text'] },
      projectTypes: ['text'],
      ...blocks,
    },
  ],
  commands: [command],
  views: [texts('id', 'title', 'icon', 'entry')],
  devicePanel: {
    title: 'text',
    selectors: [{ ...texts('title', 'placeholder'), source: flatBinding }],
    optionLoader: flatBinding,
    optionSet: flatBinding,
    options: [texts('id', 'title')],
    actions: [command],
  },
  settings: [{ title: 'text', settings: [setting] }],
  backends: [{ ...texts('id', 'command', 'cwd'), args: ['word'], env: words, port: 'number' }],
  dependencies: [{ ...texts('name', 'path'), ...download, platforms: { '*': download } }],
  mcpServers: [{ ...texts('name', 'command'), args: ['word'] }],
  mqttServers: [{ snapshotTopics: ['text'], allowedPublishTopics: ['text'] }],
  skills: [texts('name', 'description', 'prompt')],
  projectTypes: [{ ...texts('title', 'icon', 'description'), scaffold: [{ content: 'text' }] }],
  projectDetection: { type: 'text', markers: [texts('file', 'contains')] },
  detection: {
    ...texts('validateFile', 'pythonExe'),
    envVars: ['text'],
    pathGlobs: ['text'],
    installerJson: { paths: ['text'] },
    portable: { depName: 'text' },
    derive: { '*': 'text' },
  },
  installer: {
    ...texts('url', 'fileName', 'fileNamePattern', 'depName', 'sha256'),
    silentArgs: ['text'],
    args: ['text'],
  },
  environment: { arduino: { additionalUrls: ['text'] } },
} satisfies Shape

const blockDetails = {
  cli: {
    ...flags('detached', 'stream', 'pty', 'pauseSerialPort'),
    maxOutput: 'number',
    steps: [flags('detached')],
  },
  http: flags('jsonBody'),
  mqtt: {
    ...texts('topicArg', 'payloadArg', 'responseMatchPath', 'responseMatchCommandPath', 'sequenceField'),
    ...numbers('qos', 'responseTimeoutMs', 'maxMessages', 'timeoutMs'),
    retain: 'flag',
  },
} satisfies Shape
const flatDetails: Shape = Object.assign({ output: 'text' }, ...Object.values(blockDetails))
const commandDetails = { ...flags('hidden', 'stream'), ...blockDetails }

/** Here a reader takes a value of another kind for none, or for its contrary: "false" in quotes counts as true. */
const DETAILS = {
  tools: [{ category: 'text', parameters: { properties: { '*': {} } }, ...blockDetails }],
  commands: [commandDetails],
  views: [{ events: ['text'] }],
  devicePanel: {
    selectors: [{ onSelect: 'text', searchable: 'flag', source: flatDetails }],
    optionLoader: flatDetails,
    optionSet: flatDetails,
    options: [{ get: flatDetails, set: flatDetails }],
    actions: [commandDetails],
  },
  settings: [{ settings: [flags('restartRequired')] }],
  backends: [
    { ...texts('basePath', 'rpc'), autoStart: 'flag', readiness: { kind: 'text', timeoutMs: 'number' } },
  ],
  dependencies: [flags('unzip')],
  mcpServers: [{ env: { '*': 'text' }, autoApprove: 'flag' }],
  mqttServers: [
    {
      ...texts('username', 'password', 'clientId'),
      ...numbers('keepalive', 'qos'),
      ...flags('allowInsecure', 'clean', 'autoConnect'),
      topics: ['text'],
      tls: { ...texts('ca', 'cert', 'key', 'servername'), rejectUnauthorized: 'flag' },
      buffer: numbers('maxMessages', 'maxBytes', 'ttlMs', 'snapshotMaxBytes'),
    },
  ],
  detection: {
    installerJson: texts('entriesKey', 'selectedKey', 'pathField', 'toolsPathField', 'pythonField'),
  },
  installer: flags('unzip'),
} satisfies Shape

/** Reports each value of the wrong kind that a reader would trust. What is absent is not its concern. */
export const checkShapes = (manifest: Record<string, unknown>, report: Report): void => {
  checkValue(manifest, IDENTITY, 'manifest', report)
  checkFields(manifest, flatBinding, CONTENTS, report)
}

/** Reports the others of the wrong kind, without which the plugin runs, but not as its author meant. */
export const checkDetails = (manifest: Record<string, unknown>, report: Report): void =>
  checkFields(manifest, flatDetails, DETAILS, report)

function checkFields(
  manifest: Record<string, unknown>,
  binding: Shape,
  shapes: Record<string, Shape>,
  report: Report,
): void {
  // The older form of `capabilities` is a list of free texts.
  const capabilities: Shape = Array.isArray(manifest.capabilities) ? ['text'] : { '*': binding }
  for (const [key, shape] of Object.entries({ capabilities, ...shapes }))
    checkField(manifest[key], shape, key, report)
}

function checkField(value: unknown, shape: Shape, label: string, report: Report): void {
  const isAbsent = value === undefined || (value === null && shape !== 'text')
  if (!isAbsent) checkValue(value, shape, label, report)
}

function checkValue(value: unknown, shape: Shape, label: string, report: Report): void {
  const complain = (problem: Parameters<Report>[0]) => report(problem, label, { value })
  if (shape === 'number') {
    if (typeof value !== 'number') complain('notNumber')
  } else if (shape === 'flag') {
    if (typeof value !== 'boolean') complain('notFlag')
  } else if (typeof shape === 'string') {
    if (shape === 'word' ? typeof value === 'object' : typeof value !== 'string') complain('notText')
  } else if (Array.isArray(shape)) {
    if (!Array.isArray(value)) complain('notList')
    else
      for (const [index, entry] of value.entries()) checkValue(entry, shape[0], `${label}[${index}]`, report)
  } else if (!isRecord(value)) complain('notRecord')
  else {
    for (const [key, inner] of Object.entries(value)) {
      const expected = Object.hasOwn(shape, key) ? shape[key] : shape['*']
      if (expected) checkField(inner, expected, `${label}.${key}`, report)
    }
  }
}
