/** The dialog's navigation, and the words by which each section is found. */
import { type AppTextKey, tApp } from '@larkspan/core/i18n/appTexts.ts'
import {
  Blocks,
  BookOpen,
  Box,
  Brain,
  CalendarClock,
  CircleUser,
  CodeXml,
  Cpu,
  GitBranch,
  Globe,
  ListChecks,
  type LucideIcon,
  Mic,
  Palette,
  Plug,
  SlidersHorizontal,
  SquareTerminal,
  TextCursorInput,
  Webhook,
} from 'lucide-react'

interface Section {
  group: 'personal' | 'ai' | 'integrations' | 'developer'
  icon: LucideIcon
  /** Stands above the page; absent where the page draws its own heading. */
  title?: AppTextKey
  /** Its page changes the draft, which Save Settings writes. Every other page saves at once. */
  isDrafted?: true
  words: string
}

export const SETTINGS_SECTIONS = {
  account: {
    group: 'personal',
    icon: CircleUser,
    title: 'settings.title.account',
    words: '账户 计费 套餐 额度 积分 余额 升级 退出登录 account billing plan credits logout',
  },
  general: {
    group: 'personal',
    icon: SlidersHorizontal,
    title: 'settings.section.general',
    isDrafted: true,
    words: '常规 工作空间 工作区 代理 proxy 关窗 托盘 general workspace network',
  },
  appearance: {
    group: 'personal',
    icon: Palette,
    title: 'settings.title.appearance',
    isDrafted: true,
    words: '外观 主题 深浅色 暗色 亮色 语言 动效 动画 appearance theme language',
  },
  voice: {
    group: 'personal',
    icon: Mic,
    title: 'settings.section.voice',
    words: '语音 录音 麦克风 识别 转写 speech voice mic stt',
  },
  models: {
    group: 'ai',
    icon: Box,
    title: 'settings.section.models',
    words: '模型 api key 密钥 服务商 provider model 自定义模型',
  },
  workflow: {
    group: 'ai',
    icon: ListChecks,
    title: 'settings.title.workflow',
    isDrafted: true,
    words: '工作流 工作步骤 过程 思考 折叠 收起 步骤显示 workflow steps thinking collapse',
  },
  completion: {
    group: 'ai',
    icon: TextCursorInput,
    title: 'settings.section.completion',
    isDrafted: true,
    words: '补全 内联补全 代码补全 提示音 声音 completion inline sound',
  },
  memory: {
    group: 'ai',
    icon: Brain,
    title: 'settings.title.memory',
    words: '记忆 长期记忆 memory remember',
  },
  skills: { group: 'ai', icon: BookOpen, words: '技能 skill 斜杠命令' },
  web: { group: 'ai', icon: Globe, words: '搜索 联网 web search tavily duckduckgo' },
  mcp: { group: 'integrations', icon: Plug, words: 'mcp 外部工具 服务器' },
  plugins: {
    group: 'integrations',
    icon: Blocks,
    title: 'settings.section.plugins',
    words: '插件 plugin 市场 工具链',
  },
  editor: {
    group: 'developer',
    icon: CodeXml,
    title: 'settings.title.editor',
    isDrafted: true,
    words:
      '编辑器 字体 字号 缩进 换行 缩略图 minimap editor font tab size wrap 识图 截图 视觉 迭代 vision screenshot self-check',
  },
  git: {
    group: 'developer',
    icon: GitBranch,
    title: 'settings.title.git',
    isDrafted: true,
    words: '版本控制 git 源代码管理 可执行文件 便携版 version control executable scm',
  },
  terminal: {
    group: 'developer',
    icon: SquareTerminal,
    title: 'settings.title.terminal',
    isDrafted: true,
    words: '终端 shell powershell bash terminal',
  },
  interpreter: {
    group: 'developer',
    icon: Cpu,
    title: 'settings.section.interpreter',
    words: '解释器 运行时 python node interpreter runtime',
  },
  hooks: { group: 'developer', icon: Webhook, title: 'settings.title.hooks', words: '钩子 hook 自动化脚本' },
  schedule: {
    group: 'developer',
    icon: CalendarClock,
    title: 'settings.title.schedule',
    words: '定时 计划 cron schedule 自动化任务',
  },
} satisfies Record<string, Section>

export type SectionKey = keyof typeof SETTINGS_SECTIONS

export const isSectionKey = (key: string): key is SectionKey => Object.hasOwn(SETTINGS_SECTIONS, key)

export const sectionOf = (key: SectionKey): Section => SETTINGS_SECTIONS[key]

/** The sections whose names, in either language, or whose words hold the text. */
export function filterSettingsSections(search: string): SectionKey[] {
  const query = search.trim().toLowerCase()
  const textOf = (key: SectionKey) =>
    [
      tApp(`settings.section.${key}`, 'zh-CN'),
      tApp(`settings.section.${key}`, 'en'),
      sectionOf(key).words,
    ].join(' ')
  return Object.keys(SETTINGS_SECTIONS)
    .filter(isSectionKey)
    .filter((key) => textOf(key).toLowerCase().includes(query))
}
