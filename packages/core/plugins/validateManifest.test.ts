import { expect, test } from 'vitest'
import { validateManifest } from './validateManifest.ts'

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
      'capabilities.compile 未知 transport「mcp」',
      'capabilities.flash.grpc 需 service + method',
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
      'tools[0].transport 未知「ftp」',
      'tools[1].cli.command 或 cli.steps 至少一组非空命令',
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
      'commands[1].open-view 需 view',
    ],
  ],
  [
    'scaffolds stay in the project',
    { projectTypes: scaffold('{name}/a.c', '../a', 'C:\\a') },
    ['projectTypes[0].scaffold[1].file 非法「../a」', 'projectTypes[0].scaffold[2].file 非法「C:\\a」'],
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
      'devicePanel.optionSet 必须为对象',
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
    'broken shapes give messages',
    { tools: [null], views: {}, dependencies: 'node' },
    ['tools[0] 必须为对象', 'views 必须为数组', 'dependencies 必须为数组'],
  ],
  [
    'what is shown or searched must be a text',
    { name: { en: 'Mine' }, projectTypes: [{ id: 't', title: { en: 'T' } }], detection: { pathGlobs: [1] } },
    [
      'manifest.name 必须为字符串',
      'projectTypes[0].title 必须为字符串',
      'detection.pathGlobs[0] 必须为字符串',
    ],
  ],
]

test.each(cases)('%s', (_, manifest, problems) => {
  expect(validateManifest({ id: 'my-plugin', name: 'Mine', version: '1', ...manifest }, 'zh-CN')).toEqual(
    problems,
  )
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
