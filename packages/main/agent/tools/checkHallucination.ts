/** Catches a reply that reports work which no tool of the turn has done. A false alarm makes the model do it twice. */
import { COMMAND_TOOLS, FILE_TOOLS } from '@larkspan/core/agent/toolFacts.ts'
import { getToolCategory } from './catalogue.ts'

interface ClaimGroup {
  tools: string[]
  /** Other calls that may well have done such work. */
  alsoDoneBy?(tool: string): boolean
  claims: RegExp[]
}

/** Quoted or reported, not claimed: blanked out in this order. */
const NOT_CLAIMS = [
  /```[\s\S]*?```/g,
  /`[^`\n]*`/g,
  /「[^「」\n]*」|“[^“”\n]*”|"[^"\n]*"|『[^『』\n]*』|《[^《》\n]*》/g,
  /(?:返回|输出|回显|报错|显示|打印|日志|stdout|stderr|response)[ \t]*[:：]?[^\n。；]{0,120}/gi,
  /[→➜⇒][ \t]*[^\n]{0,120}/g,
  /(?:早已|之前|此前|上次|刚才|原来|本来|原本)[^。！？；\n]{0,24}/g,
  /(?:你|用户|他们?|她|如果|即使|假设|虽然|因为|当)[^。！？；\n]{0,8}(?:已经?)?(?:修改|更改|写入|创建|打开|删除|移除|去除|编译|验证|烧录|上传|下载|安装|搜索|更新)/g,
]

const INTENTS = [
  /(?:需要|应该|让我[们来]?)(?:修改|写入|创建|打开|删除|移除|编译|烧录|上传|安装|选择|切换)|需要(?:调用|设置)/,
  /请(?:使用|调用|执行|选择|切换)|你需要|你可以|建议|接下来(?:我们?)?(?:需?要|会|将)/,
  /(?:need to|should|let me|will|going to|about to) (?:modify|write|create|update|change|open|delete|remove|compile|upload|flash|install|select)/i,
]

const changesSomething = (tool: string) => getToolCategory(tool) !== 'query'

const CLAIM_GROUPS: ClaimGroup[] = [
  {
    tools: [...FILE_TOOLS, 'uninstall_library', 'create_project', 'open_project'],
    alsoDoneBy: changesSomething,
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
    alsoDoneBy: (tool) => COMMAND_TOOLS.includes(tool) || /compile|build|upload|flash/i.test(tool),
    claims: [
      /(?:已经?|已完成|已经成功|successfully)(?:编译|烧录|上传)|(?:编译|烧录|上传)(?:完成|好了|成功)|已经?下载|下载完成/,
      /我们?(?:编译|烧录|上传|下载)(?:通过|成功|完成|好了|了)/,
      /(?:I(?:'ve| have)|(?:project|code|program) has been) (?:compiled|uploaded|flashed)/i,
    ],
  },
  {
    tools: [...COMMAND_TOOLS, 'verify', 'test'],
    claims: [/已经?验证|验证(?:完成|通过|一致)|我们?验证(?:成功|好了|了)/, /I(?:'ve| have) verified/i],
  },
  {
    tools: ['select_board', 'select_port', 'set_board_option'],
    alsoDoneBy: (tool) => tool === 'open_project' || changesSomething(tool),
    claims: [/已经?(?:选择|切换|设置)|选[择中]了|(?:切换|设置)(?:好|完成)了/],
  },
  {
    tools: ['install_library'],
    alsoDoneBy: (tool) => /^terminal$|install|search|find/i.test(tool),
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
  const groups = unproven.map(({ tools }) => tools.join('/')).join('、')
  return `你回复中说已完成操作，但实际没有调用对应工具 (${groups})。请在下一条消息中调用工具真正执行，不要再只描述操作。`
}

function proves(called: string, { tools, alsoDoneBy }: ClaimGroup): boolean {
  const isOfGroup = (tool: string) =>
    called === tool || (called.startsWith('plugin_') && called.endsWith(`_${tool}`))
  return tools.some(isOfGroup) || (alsoDoneBy?.(called) ?? false)
}
