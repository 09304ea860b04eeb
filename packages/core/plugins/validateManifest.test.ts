import { expect, test } from 'vitest'
import { examineManifest, validateManifest } from './validateManifest.ts'

const mqttTool = (op: string) => ({ name: 't', transport: 'mqtt', mqtt: { server: 'hub', op } })
const hub = { name: 'hub', url: 'mqtt://hub' }
const action = { id: 'go', title: 'Go', kind: 'action', placement: 'plugin.panel' }
const selector = { id: 'port', title: 'Port', source: { transport: 'cli', command: ['ports'] } }
const scaffold = (...files: string[]) => [{ id: 't', scaffold: files.map((file) => ({ file })) }]

const cases: [what: string, manifest: Record<string, unknown>, problems: string[]][] = [
  ['unknown keys and free-text capabilities pass', { future: 1, capabilities: ['skills'] }, []],
  [
    'identity',
    { id: 'a--b', name: '', version: null },
    [
      'manifest.id 必须为 kebab-case（小写字母/数字/连字符，无下划线）',
      'manifest.name 必填',
      'manifest.version 必填',
    ],
  ],
  [
    'capabilities',
    {
      capabilities: {
        upload: null,
        build: null,
        compile: { transport: 'mcp' },
        flash: { transport: 'grpc' },
      },
    },
    [
      'capabilities 含未知能力 id「build」（必须 ∈ compile|upload|flash|debug|board-manage|board-select|library-manage|platform-install）',
      'capabilities.compile.transport 未知「mcp」（必须 ∈ internal|cli|grpc|http）',
      'capabilities.flash 需 service + method',
    ],
  ],
  [
    'tools come before backends',
    {
      backends: [{ type: 'grpc' }],
      tools: [
        { transport: 'ftp' },
        { name: 't', transport: 'cli', cli: { steps: [{ command: ['a'] }, {}] } },
      ],
    },
    [
      'tools[0].name 必填',
      'tools[0].transport 未知「ftp」（必须 ∈ grpc|cli|http|mcp|internal|backend|mqtt）',
      'tools[1].cli.command 或 tools[1].cli.steps 至少一组非空命令，如 ["make", "-B"]',
      'backends[0].command 必填',
    ],
  ],
  [
    'publishing needs allowed topics, collecting does not',
    { mqttServers: [hub], tools: [mqttTool('collect'), mqttTool('publish')] },
    ['tools[1].mqtt 连接「hub」未声明 allowedPublishTopics（publish/request 被 fail-closed 拒绝）'],
  ],
  [
    'connections',
    { mqttServers: [hub, { ...hub, topics: [' ', 'a/#'], afterBackend: 'default' }] },
    [
      'mqttServers[1].name 重复「hub」',
      'mqttServers[1].topics[0] 为空',
      'mqttServers[1].topics[1] 含 # 通配「a/#」（宽读，请确认确有必要）',
      'mqttServers[1].afterBackend「default」未声明于 backends',
    ],
  ],
  [
    'commands',
    {
      commands: [
        { ...action, filePattern: '(', transport: 'http' },
        { ...action, kind: 'open-view' },
      ],
    },
    [
      'commands[0].filePattern 非法正则「(」',
      'commands[0].http.url 必须为 http(s)://',
      'commands[1].view 必填',
    ],
  ],
  [
    'scaffolds stay in the project',
    { projectTypes: scaffold('{name}/a.c', '../a', 'C:\\a') },
    [
      'projectTypes[0].scaffold[1].file 非法「../a」（须为项目内的相对路径，如 "src/main.c"）',
      'projectTypes[0].scaffold[2].file 非法「C:\\a」（须为项目内的相对路径，如 "src/main.c"）',
    ],
  ],
  [
    'a device panel without selectors',
    { devicePanel: { id: 'd', selectors: [] } },
    ['devicePanel.selectors 至少一个'],
  ],
  [
    'a device panel',
    {
      devicePanel: {
        id: 'd',
        selectors: [selector],
        optionSet: 'x',
        actions: [{ ...action, transport: 'backend' }],
        detailView: { type: 'webview', entry: '/a.html' },
      },
    },
    [
      'devicePanel.optionSet 必须为对象，而不是字符串',
      'devicePanel.actions[0].placement 必须为 device-panel.action',
      'devicePanel.detailView.entry 必填且路径安全',
    ],
  ],
  [
    'default addresses',
    {
      settings: [
        {
          id: 'g',
          title: 'G',
          settings: [{ key: 'a.b', title: 'B', type: 'urlArray', default: ['ftp://a'] }],
        },
      ],
    },
    ['settings[0].settings[0].url 默认值必须为合法 http(s):// URL'],
  ],
  [
    'a setting without its group, and what lacks an id',
    { settings: [{ key: 'speed', title: 'Speed', type: 'number' }, { title: 'G' }] },
    [
      'settings[0] 是设置项而不是分组，请写成 {"id": "…", "title": "…", "settings": [ … ]} 并把它放进 settings',
      'settings[1].id 必填',
    ],
  ],
  [
    'broken shapes give messages',
    { tools: [null], views: {}, dependencies: 'node' },
    [
      'tools[0] 必须为对象，而不是 null',
      'views 必须为数组，而不是对象',
      'dependencies 必须为数组，而不是字符串',
    ],
  ],
  [
    'what is shown or searched must be a text',
    { name: { en: 'Mine' }, projectTypes: [{ id: 't', title: { en: 'T' } }], detection: { pathGlobs: [1] } },
    [
      'manifest.name 必须为字符串，而不是对象',
      'projectTypes[0].title 必须为字符串，而不是对象',
      'detection.pathGlobs[0] 必须为字符串，而不是数字',
    ],
  ],
]

test.each(cases)('%s', (_, manifest, problems) => {
  expect(validateManifest({ id: 'my-plugin', name: 'Mine', version: '1', ...manifest }, 'zh-CN')).toEqual(
    problems,
  )
})

test("an author hears of what the program would pass over, and others' plugins go on working", () => {
  const hubs = [{ ...hub, password: 1234, autoConnect: 'true', tls: { rejectUnauthorized: 'no' } }]
  const settings = [{ id: 'speed', key: 'speed', title: 'Speed', type: 'number' }]
  const tools = [
    { name: 't', transport: 'cli', cli: { command: ['x'] }, parameters: { id: { type: 'string' } } },
    { name: 't', transport: 'backend', backend: { method: 'find' }, parameters: { id: 'string' } },
  ]
  const manifest = { id: 'a', name: 'A', version: 'new', mqttServers: hubs, settings, tools }
  expect(validateManifest(manifest, 'en')).toEqual([])
  expect(examineManifest(manifest, 'en')).toEqual([
    'manifest.version is not a version number such as "1.0.0": "new"',
    'settings[0] is a setting without its group: put it into the settings of {"id": "…", "title": "…", "settings": [ … ]}',
    'tools[0].parameters needs {"type": "object", "properties": { … }}',
    'tools[1].name repeats "t"',
    'tools[1].backend.backendId "default" is not declared in backends (stdio)',
    'tools[1].parameters needs {"type": "object", "properties": { … }}',
    'mqttServers[0].password must be a string, not a number',
    'mqttServers[0].autoConnect must be true or false without quotes, not a string',
    'mqttServers[0].tls.rejectUnauthorized must be true or false without quotes, not a string',
  ])
})

test('a value of the wrong kind anywhere is named, and never throws', () => {
  const sound = {
    id: 'a',
    name: 'A',
    version: '1',
    tools: [{ name: 't', description: 'd', projectTypes: ['x'], transport: 'cli', cli: { command: ['x'] } }],
    mcpServers: [{ name: 'm', args: ['x'] }],
    skills: [{ name: 's' }],
    environment: { arduino: { additionalUrls: ['x'] } },
  }
  function* spoilt(value: unknown): Generator<unknown> {
    yield [[{ toString: 1 }]]
    if (typeof value !== 'object') return
    for (const [key, inner] of Object.entries(value ?? {})) {
      for (const bad of spoilt(inner))
        yield Object.assign(Array.isArray(value) ? [...value] : { ...value }, { [key]: bad })
    }
  }
  expect(validateManifest(sound, 'en')).toEqual([])
  const passed = [...spoilt(sound)].filter(
    (manifest) => validateManifest(Object(manifest), 'en').length === 0,
  )
  expect(passed).toEqual([])
})
