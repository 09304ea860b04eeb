import type { Texts } from '../lookup.ts'

export const pluginToolMessages = {
  'pluginTools.cancelNotice': ['>>> 编译已取消 <<<', '>>> 编译已取消 <<<'],
  'pluginTools.pluginOff': ['插件 {pluginId} 未启用', '插件 {pluginId} 未启用'],
  'pluginTools.unknownService': [
    '宿主未注册 internal 标准服务 {service}.{method}',
    '宿主未注册 internal 标准服务 {service}.{method}',
  ],
  'pluginTools.unknownTransport': ['{label} 的 transport 未知', '{label} 的 transport 未知'],
  'pluginTools.terminalFailed': ['打开终端失败: {error}', '打开终端失败: {error}'],
  'capability.label': ['能力 {cap}', '能力 {cap}'],
  'capability.unknown': ['未知能力: {cap}', '未知能力: {cap}'],
  'capability.noToolchain': [
    '未确定主动工具链：项目未绑定工具链或插件未启用。请在状态栏选择工具链。',
    '未确定主动工具链：项目未绑定工具链或插件未启用。请在状态栏选择工具链。',
  ],
  'capability.undeclared': ['插件 {pluginId} 未声明能力 {cap}', '插件 {pluginId} 未声明能力 {cap}'],
  'capability.unresolved': [
    '能力命令占位符未解析（缺少上下文变量）: {element}',
    '能力命令占位符未解析（缺少上下文变量）: {element}',
  ],
  'command.unqualified': [
    '命令必须为 {pluginId}.{commandId} 全局限定名',
    '命令必须为 {pluginId}.{commandId} 全局限定名',
  ],
  'command.unknown': ['无法解析命令 {qualifiedId}', '无法解析命令 {qualifiedId}'],
  'command.undeclared': ['插件 {pluginId} 未声明命令 {commandId}', '插件 {pluginId} 未声明命令 {commandId}'],
  'command.undeclaredView': ['插件 {pluginId} 未声明视图 {view}', '插件 {pluginId} 未声明视图 {view}'],
  'command.wrongFile': [
    '当前文件不是模型（需匹配 {filePattern}），请先打开对应的 .scad 文件再操作。',
    '当前文件不是模型（需匹配 {filePattern}），请先打开对应的 .scad 文件再操作。',
  ],
  'command.noTransport': ['命令 {commandId} 未声明 transport', '命令 {commandId} 未声明 transport'],
  'devicePanel.noPlugin': ['未确定工具链插件', '未确定工具链插件'],
  'devicePanel.noSelectorId': ['缺少 selectorId', '缺少 selectorId'],
  'devicePanel.undeclared': ['插件 {pluginId} 未声明 devicePanel', '插件 {pluginId} 未声明 devicePanel'],
  'devicePanel.undeclaredSelector': [
    'devicePanel 未声明选择器 {selectorId}',
    'devicePanel 未声明选择器 {selectorId}',
  ],
  'devicePanel.selectorLabel': ['选择器 {id}', '选择器 {id}'],
  'devicePanel.noBinding': ['{label} 未声明绑定', '{label} 未声明绑定'],
  'tool.symbolList': ['符号 "{query}" · {count} 个', 'Symbols for "{query}" · {count}'],
} satisfies Texts
