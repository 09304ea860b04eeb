import type { Texts } from '../lookup.ts'

/** What is wrong with a plugin's manifest. `at` is the place in it, such as `tools[2].name`. */
export const manifestTexts = {
  kebabCase: [
    '{at} 必须为 kebab-case（小写字母/数字/连字符，无下划线）',
    '{at} must be kebab-case (small letters, digits and hyphens, no underscores)',
  ],
  required: ['{at} 必填', '{at} is required'],
  requiredOneOf: ['{at} 必填（必须 ∈ {allowed}）', '{at} is required (one of {allowed})'],
  needs: ['{at} 需 {what}', '{at} needs {what}'],
  needsServerAndOp: ['{at} 需 server + op（{allowed}）', '{at} needs server + op ({allowed})'],
  needsCommand: [
    '{at}.command 或 {at}.steps 至少一组非空命令，如 ["make", "-B"]',
    '{at}.command or {at}.steps must hold a command, as a list such as ["make", "-B"]',
  ],
  needsGroup: [
    '{at} 是设置项而不是分组，请写成 {"id": "…", "title": "…", "settings": [ … ]} 并把它放进 settings',
    '{at} is a setting without its group: put it into the settings of {"id": "…", "title": "…", "settings": [ … ]}',
  ],
  needsOptions: ['{at} 必须提供 options 选项列表', '{at} needs a list of options'],
  needsOne: ['{at} 至少一个', '{at} needs at least one entry'],
  needsSafePath: ['{at} 必填且路径安全', '{at} is required, as a path inside the plugin'],
  empty: ['{at} 为空', '{at} is empty'],
  notOneOf: ['{at} 未知「{value}」（必须 ∈ {allowed}）', '{at} is unknown: "{value}" (one of {allowed})'],
  unknownCapability: [
    '{at} 含未知能力 id「{value}」（必须 ∈ {allowed}）',
    '{at} has the unknown id "{value}" (one of {allowed})',
  ],
  invalidId: [
    '{at} 非法「{value}」（须以字母或数字开头，只含字母、数字和 . _ -）',
    '{at} is not valid: "{value}" (letters, digits and . _ - without blanks, beginning with a letter or digit)',
  ],
  invalidContextKey: [
    '{at} 非法「{value}」（只含字母、数字和 _）',
    '{at} is not valid: "{value}" (letters, digits and _ only)',
  ],
  invalidPath: [
    '{at} 非法「{value}」（须为项目内的相对路径，如 "src/main.c"）',
    '{at} is not valid: "{value}" (a path inside the project, such as "src/main.c")',
  ],
  invalidName: [
    '{at} 非法「{value}」（须小写字母/数字/中划线）',
    '{at} is not valid: "{value}" (small letters, digits and hyphens)',
  ],
  invalidScheme: [
    '{at} 协议非法「{value}」（须以 mqtt://、mqtts://、ws://、wss://、tcp:// 或 tls:// 开头）',
    '{at} is not valid: "{value}" (it begins with mqtt://, mqtts://, ws://, wss://, tcp:// or tls://)',
  ],
  invalidKey: [
    '{at} 非法点路径「{value}」（如 "build.speed"）',
    '{at} is not a dotted path such as "build.speed": "{value}"',
  ],
  invalidPattern: ['{at} 非法正则「{value}」', '{at} is not a regular expression: "{value}"'],
  invalidDefault: ['{at} 默认值必须为合法 http(s):// URL', '{at}: the default must be an http(s):// URL'],
  notServed: [
    '{at}「{value}」须为 ui/ 目录下已存在的文件，如 "ui/view.html"',
    '{at}: the folder ui has no file "{value}". Put it there, and write its path, such as "ui/view.html"',
  ],
  notVersion: [
    '{at}「{value}」不是版本号（如 "1.0.0"）',
    '{at} is not a version number such as "1.0.0": "{value}"',
  ],
  repeated: ['{at} 重复「{value}」', '{at} repeats "{value}"'],
  undeclared: ['{at}「{value}」未声明于 {list}', '{at} "{value}" is not declared in {list}'],
  wildcard: [
    '{at} 含 # 通配「{value}」（宽读，请确认确有必要）',
    '{at} has the wildcard #, which reads every topic below it: "{value}"',
  ],
  cannotPublish: [
    '{at} 连接「{value}」未声明 allowedPublishTopics（publish/request 被 fail-closed 拒绝）',
    '{at}: the connection "{value}" declares no allowedPublishTopics, so publish and request are refused',
  ],
  mustBe: ['{at} 必须为 {what}', '{at} must be {what}'],
  notHttp: ['{at} 必须为 http(s):// 开头', '{at} must begin with http(s)://'],
  notText: ['{at} 必须为字符串，而不是{found}', '{at} must be a string, not {found}'],
  notTexts: ['{at} 必须为字符串数组，而不是{found}', '{at} must be a list of strings, not {found}'],
  notNumber: ['{at} 必须为数字，而不是{found}', '{at} must be a number, not {found}'],
  notFlag: [
    '{at} 必须为 true 或 false（不加引号），而不是{found}',
    '{at} must be true or false without quotes, not {found}',
  ],
  notList: ['{at} 必须为数组，而不是{found}', '{at} must be a list, not {found}'],
  notRecord: ['{at} 必须为对象，而不是{found}', '{at} must be an object, not {found}'],

  // What was found. A value may be a secret, and the agent reads these messages too.
  string: ['字符串', 'a string'],
  number: ['数字', 'a number'],
  boolean: ['布尔值', 'true or false'],
  list: ['数组', 'a list'],
  object: ['对象', 'an object'],
  null: [' null', 'null'],
} satisfies Texts
