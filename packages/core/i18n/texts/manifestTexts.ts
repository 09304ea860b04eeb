import type { Texts } from '../lookup.ts'

/** What is wrong with a plugin's manifest. `at` is the place in it, such as `tools[2].name`. */
export const manifestTexts = {
  kebabCase: [
    '{at} 必须为 kebab-case（小写字母/数字/连字符，无下划线）',
    '{at} must be kebab-case (small letters, digits and hyphens, no underscores)',
  ],
  required: ['{at} 必填', '{at} is required'],
  needs: ['{at} 需 {what}', '{at} needs {what}'],
  needsTransport: ['{at} 需 transport（{allowed}）', '{at} needs a transport ({allowed})'],
  needsServerAndOp: ['{at} 需 server + op（{allowed}）', '{at} needs server + op ({allowed})'],
  needsCommand: [
    '{at}.command 或 cli.steps 至少一组非空命令',
    '{at}.command or cli.steps must hold a command',
  ],
  needsOptions: ['{at} 必须提供 options 选项列表', '{at} needs a list of options'],
  needsOne: ['{at} 至少一个', '{at} needs at least one entry'],
  needsSafePath: ['{at} 必填且路径安全', '{at} is required, as a path inside the plugin'],
  empty: ['{at} 为空', '{at} is empty'],
  unknown: ['{at} 未知「{value}」', '{at} is unknown: "{value}"'],
  notOneOf: ['{at} 未知「{value}」（必须 ∈ {allowed}）', '{at} is unknown: "{value}" (one of {allowed})'],
  unknownCapability: [
    '{at} 含未知能力 id「{value}」（必须 ∈ {allowed}）',
    '{at} has the unknown id "{value}" (one of {allowed})',
  ],
  unknownTransport: ['{at} 未知 transport「{value}」', '{at} has the unknown transport "{value}"'],
  invalid: ['{at} 非法「{value}」', '{at} is not valid: "{value}"'],
  invalidName: [
    '{at} 非法「{value}」（须小写字母/数字/中划线）',
    '{at} is not valid: "{value}" (small letters, digits and hyphens)',
  ],
  invalidScheme: ['{at} 协议非法「{value}」', '{at} has a scheme that is not allowed: "{value}"'],
  invalidKey: ['{at} 非法点路径「{value}」', '{at} is not a dotted path: "{value}"'],
  invalidPattern: ['{at} 非法正则「{value}」', '{at} is not a regular expression: "{value}"'],
  invalidDefault: ['{at} 默认值必须为合法 http(s):// URL', '{at}: the default must be an http(s):// URL'],
  notServed: ['{at}「{value}」须为 ui/ 目录下已存在的文件', '{at} is no file below ui/: "{value}"'],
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
  notText: ['{at} 必须为字符串', '{at} must be a string'],
  notTexts: ['{at} 必须为字符串数组', '{at} must be a list of strings'],
  notNumber: ['{at} 必须为数字', '{at} must be a number'],
  notList: ['{at} 必须为数组', '{at} must be a list'],
  notRecord: ['{at} 必须为对象', '{at} must be an object'],
} satisfies Texts
