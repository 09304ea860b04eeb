/** Catches a reply that reports work which no tool of the turn has done. A false alarm costs a model call. */
import { COMMAND_TOOLS, FILE_TOOLS } from '@larkspan/core/agent/toolFacts.ts'
import { VERIFIER_STEP_TOOL } from '@larkspan/core/types/chat.ts'
import { getToolCategory } from './catalogue.ts'

interface ClaimGroup {
  tools: string[]
  /** Other calls that may well have done such work. */
  alsoDoneBy?(tool: string): boolean
  claims: RegExp[]
}

const DEEDS =
  '修改|更改|写入|创建|打开|删除|移除|去除|编译|验证|烧录|上传|下载|安装|搜索|更新|选择|选中|切换|设置'

/** Quoted, reported or denied, not claimed: blanked out in this order. */
const NOT_CLAIMS = [
  /```[\s\S]*?```/g,
  /`[^`\n]*`/g,
  /「[^「」\n]*」|“[^“”\n]*”|"[^"\n]*"|『[^『』\n]*』|《[^《》\n]*》/g,
  /(?:返回|输出|回显|报错|显示|打印|日志|stdout|stderr|response)[ \t]*[:：]?[^\n。；]{0,120}/gi,
  /[→➜⇒][ \t]*[^\n]{0,120}/g,
  /(?:早已|之前|此前|上次|刚才|原来|本来|原本)[^。！？；\n]{0,24}/g,
  /** A state: it may have been so for long. */
  /(?:当前|目前)[^。！？；，,\n]{0,12}(?:选择|选中|设置|打开|安装)/g,
  new RegExp(`已经?(?:${DEEDS})的`, 'g'),
  new RegExp(
    `(?<![为帮给替])(?:你|用户|他们?|她|如果|即使|假设|虽然|因为|当)[^。！？；\\n]{0,8}(?:已经?)?(?:${DEEDS})`,
    'g',
  ),
  new RegExp(
    `(?:没有?|未能?|无法|不能)(?:(?:任何)?已经?|[^。！？；，,：:\\n的已了]{0,6})(?:${DEEDS})(?:完成|好了|成功|通过|了)?`,
    'g',
  ),
  // Instructions tell what comes once something is done, and what to look for.
  new RegExp(
    `(?:${[
      `(?:等到|等待(?!时间)|直到|一旦|每次|每当|只要|[就则也即]说明|表示)[^。！？；，,：\\n的]{0,6}`,
      `(?:是否|确保|(?<![我们已经])确认)[^。！？；，,：\\n的]{0,8}(?:已经?)?`,
    ].join('|')})(?:${DEEDS})(?:完成|好了|成功|通过|了)?`,
    'g',
  ),
  new RegExp(
    `(?<!已经?|我们?)(?:${DEEDS})(?:${[
      '(?:完成|好了?|成功|通过)(?:以后|之后|后(?![端台])|时(?!间)|即可|就|再|才|会)(?!没有|一切)',
      '了[^。！？；，,\\n]{0,8}(?:以后(?!的)|之后(?!的)|就)',
    ].join('|')})`,
    'g',
  ),
  /\b(?:once|when|whenever|after|before|if|until|unless|whether|as soon as|every time|(?:make sure|check|means)(?: that)?)(?: (?!I\b|that\b)[\w-]+){1,3} (?:has|have) been \w+/gi,
  /\b(?:once|until|if|as soon as) I(?:'ve| have) \w+/gi,
  /\bI(?:'ve| have) \w+ (?:nothing|none|no)\b/gi,
  /\b(?:no|none of|neither)(?: [\w-]+){1,5} (?:has|have) been \w+|\b(?:has|have) been \w+ (?:since|by (?!me\b))/gi,
]

const INTENTS = [
  /(?:需要|应该|让我[们来]?)(?:修改|写入|创建|打开|删除|移除|编译|烧录|上传|安装|选择|切换)|需要(?:调用|设置)/,
  /请(?:使用|调用|执行|选择|切换)|你需要|你可以|建议|接下来(?:我们?)?(?:需?要|会|将)/,
  /(?:need to|should|let me|will|going to|about to) (?:modify|write|create|update|change|open|delete|remove|compile|upload|flash|install|select)/i,
]

const changesSomething = (tool: string) => getToolCategory(tool) !== 'query'

const isBuilding = (tool: string) => COMMAND_TOOLS.includes(tool) || /compile|build|upload|flash/i.test(tool)

const CLAIM_GROUPS: ClaimGroup[] = [
  {
    tools: [...FILE_TOOLS, 'uninstall_library', 'create_project', 'open_project'],
    // git tells what somebody has done.
    alsoDoneBy: (tool) => tool.startsWith('git_') || changesSomething(tool),
    claims: [
      /已经?(?:修改|更改|写入|创建|删除|移除)|已去除|(?:代码|文件)已更新|已经打开/,
      /(?:修改|写入|创建|打开|删除|移除)完成|(?:修改|写|创建)好了|(?:删除|移除)了/,
      /已打开了?(?:项目|工程|目录|文件)|(?:项目|工程|文件夹?|目录)已打开/,
      /我们?(?:修改|更改|写入|创建|打开|删除|移除|去除|更新)(?:通过|成功|完成|好了|了)/,
      /(?:successfully|已经成功)(?:修改|写入|创建|打开|删除|移除)/,
      /I(?:'ve| have) (?:modified|updated|changed|created|written|fixed|opened|deleted|removed)/i,
      /(?:code|file|project) has been (?:modified|updated|changed|written|deleted|removed)/i,
    ],
  },
  {
    tools: ['compile', 'upload'],
    // The verifier builds, and never uploads.
    alsoDoneBy: (tool) => isBuilding(tool) || tool === VERIFIER_STEP_TOOL,
    claims: [
      /(?:已经?|已完成|已经成功|successfully)编译|编译(?:完成|好了|成功)|我们?编译(?:通过|成功|完成|好了|了)/,
      /(?:I(?:'ve| have)|(?:project|code|program) has been) compiled/i,
    ],
  },
  {
    tools: ['compile', 'upload'],
    alsoDoneBy: isBuilding,
    claims: [
      /(?:已经?|已完成|已经成功|successfully)(?:烧录|上传)|(?:烧录|上传)(?:完成|好了|成功)|已经?下载|下载完成/,
      /我们?(?:烧录|上传|下载)(?:通过|成功|完成|好了|了)/,
      /(?:I(?:'ve| have)|(?:project|code|program) has been) (?:uploaded|flashed)/i,
    ],
  },
  {
    tools: [...COMMAND_TOOLS, 'verify', 'test'],
    alsoDoneBy: (tool) => tool === VERIFIER_STEP_TOOL,
    claims: [/已经?验证|验证(?:完成|通过|一致)|我们?验证(?:成功|好了|了)/, /I(?:'ve| have) verified/i],
  },
  {
    tools: ['select_board', 'select_port', 'set_board_option'],
    alsoDoneBy: (tool) => tool === 'open_project' || changesSomething(tool),
    claims: [/已经?(?:选择|切换|设置)|选[择中]了|(?:切换|设置)(?:好|完成)了/],
  },
  {
    tools: ['install_library'],
    alsoDoneBy: (tool) => /^terminal$|install|search|find|list/i.test(tool),
    claims: [
      /已经?(?:安装|搜索)了?[ \t]*[`"']?[\w@/]/,
      /安装(?:完成|好了|成功)|搜索完成|我们?(?:安装|搜索)(?:通过|成功|完成|好了|了)/,
    ],
  },
]

/** What the model is to be told; nothing when its reply is in order. */
export function checkHallucination(text: string, calledTools: ReadonlySet<string>): string | undefined {
  const claimed = NOT_CLAIMS.reduce((rest, pattern) => rest.replace(pattern, ' '), text)
  if (INTENTS.some((intent) => intent.test(claimed))) return undefined
  const unproven = CLAIM_GROUPS.filter(
    (group) =>
      group.claims.some((claim) => claim.test(claimed)) &&
      !calledTools.values().some((tool) => proves(tool, group)),
  )
  if (unproven.length === 0) return undefined
  const groups = [...new Set(unproven.map(({ tools }) => tools.join('/')))].join('、')
  return `你的回复读起来像是本轮完成了某项操作，但本轮没有调用对应的工具 (${groups})。如果用户要的操作确实还没有做，现在就调用工具去做；如果你只是在陈述现状或更早的工作，请原样重复你的回复，不要为此改动任何东西。`
}

function proves(called: string, { tools, alsoDoneBy }: ClaimGroup): boolean {
  const isOfGroup = (tool: string) =>
    called === tool || (called.startsWith('plugin_') && called.endsWith(`_${tool}`))
  return tools.some(isOfGroup) || (alsoDoneBy?.(called) ?? false)
}
