/**
 * Every named setting, a line each: its check and its default. What is stored is never trusted: a value that is
 * missing or fails its check reads as the default.
 */

import { accountProfile } from '../account/accountChecks.ts'
import { gitCredential } from '../git/remote.ts'
import {
  anything,
  expecting,
  fields,
  flag,
  list,
  maybe,
  oneOf,
  orElse,
  type Read,
  record,
  recordOf,
  soundEntries,
  text,
} from '../json/checks.ts'
import { customModel, thinkingLevel } from '../models/modelChecks.ts'
import { DEFAULT_DAILY_CAP } from '../schedule/records.ts'

const setting = <T>(check: Read<T>, fallback: NoInfer<T>) => ({ check, fallback })

const positive = expecting<number>('a number above 0', (value) => typeof value === 'number' && value > 0)
const textOrEmpty = orElse(text, '')
const proxy = fields({
  mode: orElse(oneOf('system', 'manual', 'off'), 'system'),
  httpProxy: textOrEmpty,
  httpsProxy: textOrEmpty,
  noProxy: textOrEmpty,
})

/** What the page may see and change. */
const PAGE_SETTINGS = {
  theme: setting(oneOf('light', 'dark'), 'light'),
  language: setting(oneOf('zh-CN', 'en'), 'zh-CN'),
  reducedMotion: setting(oneOf('system', 'reduce', 'full'), 'system'),
  closeBehavior: setting(oneOf('tray', 'quit'), 'tray'),
  /** Empty stands for the default folder. */
  workspacePath: setting(text, ''),
  proxy: setting(proxy, { mode: 'system', httpProxy: '', httpsProxy: '', noProxy: '' }),
  skippedVersion: setting(text, ''),
  /** What Help opens; whoever publishes the program gives it its default. */
  websiteUrl: setting(text, ''),

  editorFontSize: setting(positive, 14),
  editorFontFamily: setting(text, "'Cascadia Code', 'Fira Code', 'Consolas', monospace"),
  editorTabSize: setting(positive, 2),
  editorWordWrap: setting(oneOf('on', 'off'), 'off'),
  editorMinimap: setting(flag, true),
  editorGitGutter: setting(flag, true),

  /** Empty stands for the system's usual shell. */
  terminalShell: setting(text, ''),
  interpreters: setting(record, {}),
  /** Empty means that git is looked for. */
  gitPath: setting(text, ''),

  customModels: setting(soundEntries(customModel), []),
  activeModelId: setting(text, ''),
  /** By `thinkingKey`. */
  thinkingLevels: setting(recordOf(thinkingLevel), {}),
  completionEnabled: setting(flag, false),

  agentMode: setting(oneOf('default', 'auto', 'plan'), 'default'),
  autoAiFix: setting(flag, false),
  visionSelfCheck: setting(flag, false),
  symbolTranslate: setting(flag, true),
  hooks: setting(list(anything), []),
  /** Entries of older versions, until they are moved into skill folders. */
  skills: setting(list(anything), []),

  aiSound: setting(fields({ enabled: flag, sound: text }), { enabled: true, sound: 'chime' }),
  aiWorkDisplay: setting(oneOf('compact', 'standard', 'detailed'), 'standard'),
  aiCollapseTiming: setting(oneOf('onComplete', 'onNextSend'), 'onComplete'),

  mcpEnabled: setting(flag, false),
  mcpServers: setting(list(anything), []),

  webSearchProvider: setting(text, 'deepseek'),
  webSearchApiKey: setting(text, ''),

  sttProvider: setting(text, 'account'),
  sttProtocol: setting(oneOf('openai', 'dashscope'), 'openai'),
  sttBaseURL: setting(text, ''),
  sttModel: setting(text, ''),
  sttApiKey: setting(text, ''),

  scheduleEnabled: setting(flag, true),
  scheduleDailyCreditCap: setting(positive, DEFAULT_DAILY_CAP),
  scheduleEgressAllow: setting(soundEntries(text), []),
}

/** What never leaves the core process. */
const CORE_SETTINGS = {
  /** Where signed updates are offered; empty for nowhere. */
  updateFeedUrl: setting(text, ''),

  accountApiBase: setting(text, ''),
  accountToken: setting(text, ''),
  accountUser: setting(maybe(accountProfile), undefined),

  gitCredentials: setting(soundEntries(gitCredential), []),

  pluginSettings: setting(record, {}),
}

const SETTINGS = { ...PAGE_SETTINGS, ...CORE_SETTINGS }

export type Settings = { [Key in keyof typeof SETTINGS]: (typeof SETTINGS)[Key]['fallback'] }
export type PageSettingKey = keyof typeof PAGE_SETTINGS
export type PageSettings = Pick<Settings, PageSettingKey>

export const isPageSetting = (key: string): key is PageSettingKey => Object.hasOwn(PAGE_SETTINGS, key)

export function readSetting<Key extends keyof Settings>(key: Key, stored: unknown): Settings[Key] {
  const { check, fallback } = SETTINGS[key] as { check: Read<Settings[Key]>; fallback: Settings[Key] }
  return stored === undefined ? fallback : orElse(check, fallback)(stored)
}

export function readPageSettings(stored: Record<string, unknown>): PageSettings {
  const keys = Object.keys(PAGE_SETTINGS).filter(isPageSetting)
  return Object.fromEntries(keys.map((key) => [key, readSetting(key, stored[key])])) as PageSettings
}
