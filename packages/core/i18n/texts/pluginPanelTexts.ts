import type { Texts } from '../lookup.ts'

/** A plugin's panel with its devices, commands and settings, and the status bar's items about them. */
export const pluginPanelTexts = {
  'device.title': ['设备', '设备'],
  'device.options': ['设备配置', '设备配置'],
  'device.actions': ['操作', '操作'],
  'device.search': ['搜索…', '搜索…'],
  'device.choose': ['选择{title}', '选择{title}'],
  'device.typeToSearch': ['输入至少 2 字符搜索', '输入至少 2 字符搜索'],
  'device.fetchingList': [
    '正在获取列表…首次启动可能需要几分钟',
    'Fetching the list… the first time can take minutes',
  ],
  'device.noMatch': ['没有匹配项', 'Nothing matches'],
  'device.noDevices': ['无可用设备', '无可用设备'],
  'device.none': ['无设备面板', '无设备面板'],
  'device.noneHint': [
    '纯软件项目，无板卡 / 串口管理需求。编译与运行请用工具栏或 AI 面板。',
    '纯软件项目，无板卡 / 串口管理需求。编译与运行请用工具栏或 AI 面板。',
  ],
  'device.undeclared': ['未配置设备面板', '未配置设备面板'],
  'device.undeclaredHint': [
    '当前工具链插件未声明设备面板。装一个带设备管理的工具链插件，或在状态栏选择项目工具链。',
    '当前工具链插件未声明设备面板。装一个带设备管理的工具链插件，或在状态栏选择项目工具链。',
  ],
  'device.toMarket': ['去插件市场', '去插件市场'],
  'status.noBoard': ['未选择开发板', 'No board selected'],
  'status.on': [' · ', ' on '],

  'command.more': ['更多', '更多'],
  'command.failed': ['命令执行失败: {msg}', '命令执行失败: {msg}'],
  'command.wrongFile': [
    '当前文件不是模型（需 .{ext}），请先打开 {target} 文件',
    '当前文件不是模型（需 .{ext}），请先打开 {target} 文件',
  ],
  'command.rightFile': ['正确', '正确'],

  'plugin.settings': ['设置', '设置'],
  'plugin.arduino.libraries': ['库', 'Libraries'],
  'plugin.arduino.platforms': ['开发板管理器', 'Boards'],
  'plugin.arduino.additionalUrls': ['附加开发板管理器网址', 'Additional board index URLs'],
  'plugin.nothing': ['该插件未提供可配置区块', '该插件未提供可配置区块'],
  'pluginSettings.none': ['该插件未声明设置项', '该插件未声明设置项'],
  'pluginSettings.loadFailed': ['加载设置失败', '加载设置失败'],
  'pluginSettings.needsRestart': ['需重启生效', '需重启生效'],
  'pluginSettings.add': ['添加', '添加'],
  'pluginSettings.remove': ['移除', 'Remove'],
  'pluginSettings.save': ['保存', '保存'],
  'pluginSettings.saving': ['保存中…', '保存中…'],
  'pluginSettings.restore': ['恢复默认', '恢复默认'],
  'pluginSettings.saved': ['已保存', '已保存'],
  'pluginSettings.applying': ['已保存，正在应用环境配置', '已保存，正在应用环境配置'],
  'pluginSettings.saveFailed': ['保存失败', '保存失败'],
  'pluginSettings.badAddress': [
    '「{title}」的 URL 必须以 http(s):// 开头',
    '「{title}」的 URL 必须以 http(s):// 开头',
  ],

  'backend.failed': ['{failed} 后端失败', '{failed} 后端失败'],
  'backend.starting': ['后端启动中', '后端启动中'],
  'backend.ready': ['{ready}/{total} 后端就绪', '{ready}/{total} 后端就绪'],
  'backend.crashed': [
    '插件 {pluginId} 后端已停止，可前往 设置 → 插件 查看并重启',
    'Plugin backend {pluginId} stopped. See Settings → Plugins.',
  ],
  'backend.startFailed': [
    '{n} 个插件后端启动失败：{ids}。可前往 设置 → 插件 查看详情',
    '{n} plugin backend(s) failed to start: {ids}. See Settings → Plugins.',
  ],
} satisfies Texts
