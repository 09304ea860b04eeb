import type { Texts } from '../lookup.ts'

export const settingsMessages = {
  // Of these two the Settings dialog shows no more than 60 characters.
  'settings.badWorkspace': [
    '工作空间路径无效（必须为绝对路径且在可信位置）',
    'The path must be absolute and in a trusted place',
  ],
  'settings.badProxy': [
    '代理配置无效（mode 必须是 system/manual/off，URL 必须是合法 http(s)）',
    'The mode must be system, manual or off, and the URL http(s)',
  ],
  'settings.label.mcpServer': ['MCP 服务器「{name}」', 'MCP server "{name}"'],
  'settings.label.hook': ['钩子「{name}」', 'Hook "{name}"'],
  'settings.label.terminalShell': ['终端 shell', 'Terminal shell'],
  'settings.unreadable': [
    'config.json 无法读取，本次运行不会覆盖它',
    'config.json could not be read and is left as it is for this run',
  ],
  'settings.keyMissing': [
    'config.json 已加密，但系统密钥库不可用或已锁定',
    'config.json is encrypted, and the system’s key store is locked or unavailable',
  ],
} satisfies Texts
