import type { Texts } from '../lookup.ts'

export const pluginToolMessages = {
  'pluginTools.cancelNotice': ['>>> 编译已取消 <<<', '>>> Compilation cancelled <<<'],
  'pluginTools.pluginOff': ['插件 {pluginId} 未启用', 'The plugin {pluginId} is not enabled'],
  'pluginTools.unknownService': [
    '宿主未注册 internal 标准服务 {service}.{method}',
    'There is no internal service {service}.{method}',
  ],
  'pluginTools.badToolName': ['无法解析插件工具名 {name}', '{name} is not the name of a plugin’s tool'],
  'pluginTools.noTool': [
    '插件 {pluginId} 未声明工具 {tool}',
    'The plugin {pluginId} is off, or has no tool {tool}',
  ],
  'pluginTools.unknownTransport': ['{label} 的 transport 未知', 'The transport of {label} is unknown'],
  'pluginTools.terminalFailed': ['打开终端失败: {error}', 'The terminal could not be opened: {error}'],
  'pluginTools.unresolved': [
    '命令占位符未解析: {element}（{hint}）',
    'The command has no value for {element} ({hint})',
  ],
  'pluginTools.unresolvedFolder': [
    'cli.cwd 占位符未解析: {folder}（缺少所需上下文变量）',
    'The working folder cli.cwd has no value for {folder}',
  ],
  'pluginTools.missing.port': ['请先在设备面板选择串口', 'choose a port in the device panel first'],
  'pluginTools.missing.board': ['请先在设备面板选择板卡', 'choose a board in the device panel first'],
  'pluginTools.missing.project': ['请先打开项目', 'open a project first'],
  'pluginTools.missing.firmware': [
    '请先编译生成固件产物（build 目录下无 .elf/.hex/.bin）',
    'compile first: the build folder holds no .elf, .hex or .bin',
  ],
  'pluginTools.missing.toolchain': [
    '未检测到工具链，请到插件的「工具链状态」选项卡安装或手动指定路径（或设置对应环境变量）',
    'no toolchain was found: install it or choose its folder in the plugin’s panel',
  ],
  'pluginTools.missing.other': ['缺少所需上下文变量', 'nothing has set it'],
  'capability.label': ['能力 {cap}', 'the capability {cap}'],
  'capability.unknown': ['未知能力: {cap}', 'Unknown capability: {cap}'],
  'capability.noToolchain': [
    '未确定主动工具链：项目未绑定工具链或插件未启用。请在状态栏选择工具链。',
    'The project has no toolchain, or its plugin is not enabled. Choose a toolchain in the status bar.',
  ],
  'capability.undeclared': [
    '插件 {pluginId} 未声明能力 {cap}',
    'The plugin {pluginId} does not declare the capability {cap}',
  ],
  'capability.notChosen': ['请先在设备面板选择「{title}」', 'Choose “{title}” in the device panel first'],
  'capability.unresolved': [
    '能力命令占位符未解析（缺少上下文变量）: {element}',
    'A placeholder in the command has no value: {element}',
  ],
  'command.unqualified': [
    '命令必须为 {pluginId}.{commandId} 全局限定名',
    'A command’s name must have the form {pluginId}.{commandId}',
  ],
  'command.unknown': ['无法解析命令 {qualifiedId}', 'Unknown command {qualifiedId}'],
  'command.undeclared': [
    '插件 {pluginId} 未声明命令 {commandId}',
    'The plugin {pluginId} does not declare the command {commandId}',
  ],
  'command.undeclaredView': [
    '插件 {pluginId} 未声明视图 {view}',
    'The plugin {pluginId} does not declare the view {view}',
  ],
  'command.wrongFile': [
    '当前文件不是模型（需匹配 {filePattern}），请先打开对应的 .scad 文件再操作。',
    'This command needs a file that matches {filePattern}. Open one first.',
  ],
  'command.noTransport': [
    '命令 {commandId} 未声明 transport',
    'The command {commandId} declares no transport',
  ],
  'devicePanel.noPlugin': ['未确定工具链插件', 'No toolchain plugin is chosen'],
  'devicePanel.noSelectorId': ['缺少 selectorId', 'selectorId is missing'],
  'devicePanel.undeclared': [
    '插件 {pluginId} 未声明 devicePanel',
    'The plugin {pluginId} declares no devicePanel',
  ],
  'devicePanel.undeclaredSelector': [
    'devicePanel 未声明选择器 {selectorId}',
    'The devicePanel does not declare the selector {selectorId}',
  ],
  'devicePanel.selectorLabel': ['选择器 {id}', 'the selector {id}'],
  'devicePanel.noBinding': ['{label} 未声明绑定', 'No binding is declared for {label}'],
  'tool.symbolList': ['符号 "{query}" · {count} 个', 'Symbols for "{query}" · {count}'],
} satisfies Texts
