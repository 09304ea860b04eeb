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
type Shape = 'text' | 'word' | 'number' | [Shape] | { [key: string]: Shape }

const texts = (...keys: string[]) => Object.fromEntries(keys.map((key) => [key, 'text' as const]))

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

/** Reports each value of the wrong kind. What is absent is not its concern. */
export function checkShapes(manifest: Record<string, unknown>, report: Report): void {
  // The older form of `capabilities` is a list of free texts.
  const capabilities: Shape = Array.isArray(manifest.capabilities) ? ['text'] : { '*': flatBinding }
  checkValue(manifest, IDENTITY, 'manifest', report)
  for (const [key, shape] of Object.entries<Shape>({ capabilities, ...CONTENTS }))
    checkField(manifest[key], shape, key, report)
}

function checkField(value: unknown, shape: Shape, label: string, report: Report): void {
  const isAbsent = value === undefined || (value === null && shape !== 'text')
  if (!isAbsent) checkValue(value, shape, label, report)
}

function checkValue(value: unknown, shape: Shape, label: string, report: Report): void {
  if (shape === 'number') {
    if (typeof value !== 'number') report('notNumber', label)
  } else if (typeof shape === 'string') {
    if (shape === 'word' ? typeof value === 'object' : typeof value !== 'string') report('notText', label)
  } else if (Array.isArray(shape)) {
    if (!Array.isArray(value)) report('notList', label)
    else
      for (const [index, entry] of value.entries()) checkValue(entry, shape[0], `${label}[${index}]`, report)
  } else if (!isRecord(value)) report('notRecord', label)
  else {
    for (const [key, inner] of Object.entries(value)) {
      const expected = Object.hasOwn(shape, key) ? shape[key] : shape['*']
      if (expected) checkField(inner, expected, `${label}.${key}`, report)
    }
  }
}
