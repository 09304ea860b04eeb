import type { Texts } from '../lookup.ts'

/** A project's toolchain: its picker, the dialog that asks about it, and its installation. */
export const toolchainTexts = {
  'toolchain.loading': ['工具链…', 'Toolchain…'],
  'toolchain.named': ['工具链 {name}', 'Toolchain: {name}'],
  'toolchain.unset': ['工具链 未选择', 'No toolchain'],
  'toolchain.currentHint': ['当前工具链：{name}（点击切换）', 'Toolchain: {name} (click to change)'],
  'toolchain.unsetHint': ['未确定工具链：点击选择', 'This project has no toolchain: click to choose one'],
  'toolchain.ofProject': ['当前项目工具链', 'The toolchain of this project'],
  'toolchain.switchFailed': ['切换工具链失败: {msg}', 'Could not switch the toolchain: {msg}'],

  'toolchain.ready': ['工具链已就绪', 'Toolchain ready'],
  'toolchain.notFound': ['未检测到工具链', 'No toolchain found'],
  'toolchain.install': ['一键安装', 'Install'],
  'toolchain.installHint': [
    '下载最新版工具链到插件目录（免安装）',
    'Download the latest toolchain into the plugin’s folder',
  ],
  'toolchain.choose': ['指定目录…', 'Choose folder…'],
  'toolchain.notThere': ['该目录中没有此工具链', 'The toolchain is not in that folder'],
  'toolchain.resolving': ['解析最新版本…', 'Looking for the latest version…'],
  'toolchain.downloading': ['下载中…', 'Downloading…'],
  'toolchain.downloaded': [
    '下载中 {percent}% ({received}/{total} MB)',
    'Downloading {percent}% ({received}/{total} MB)',
  ],
  'toolchain.extracting': ['解压安装…', 'Unpacking…'],
  'toolchain.installIncomplete': [
    '工具链安装未完成，请检查网络后重试',
    'The toolchain was not installed. Check the network and try again.',
  ],
  'toolchain.installerStarted': [
    '安装程序已启动，请在其中完成安装',
    'The installer has started. Finish the installation there.',
  ],
  'toolchain.installFailed': ['工具链安装失败: {msg}', 'The toolchain could not be installed: {msg}'],

  'toolchainPrompt.enableTitle': ['启用项目工具链', 'Enable project toolchain'],
  'toolchainPrompt.enableBefore': ['检测到此项目使用', 'This project uses'],
  'toolchainPrompt.enableAfter': [
    '工具链，但插件尚未启用。是否启用？启用后其能力 / 活动栏 / AI 工具才会生效。',
    'toolchain, but the plugin is not enabled. Enable it now? Its capabilities will take effect after enabling.',
  ],
  'toolchainPrompt.notNow': ['暂不', 'Not now'],
  'toolchainPrompt.enable': ['启用', 'Enable'],
  'toolchainPrompt.matchedTitle': ['已为项目匹配工具链', 'Toolchain matched'],
  'toolchainPrompt.matchedBefore': [
    '未找到 .pelorand.json，已按项目文件推断：此项目使用',
    'No .pelorand.json found — inferred from project files: this project uses',
  ],
  'toolchainPrompt.matchedAfter': ['工具链。', 'toolchain.'],
  'toolchainPrompt.switch': ['切换工具链…', 'Switch toolchain…'],
  'toolchainPrompt.gotIt': ['知道了', 'Got it'],
  'toolchainPrompt.selectTitle': ['选择项目工具链', 'Select project toolchain'],
  'toolchainPrompt.choose': [
    '无法确定此项目的工具链，请手动选择：',
    "Cannot determine this project's toolchain — please choose:",
  ],
  'toolchainPrompt.noCandidates': [
    '没有已启用且声明能力的工具链插件。请到 设置 → 插件 安装。',
    'No enabled toolchain plugin with capabilities found. Install one in Settings → Plugins.',
  ],
  'toolchainPrompt.use': ['使用 →', 'Use →'],
} satisfies Texts
