import type { Texts } from '../lookup.ts'

export const arduinoCliMessages = {
  'arduinoCli.fetchFailed': [
    'Arduino CLI 下载失败，请检查网络或代理设置后重试。',
    'The Arduino CLI could not be downloaded. Check the network or the proxy settings and try again.',
  ],
  'arduinoCli.notFound': [
    '未找到 arduino-cli 二进制，请先安装并启用 arduino-cli 工具链插件。',
    '未找到 arduino-cli 二进制，请先安装并启用 arduino-cli 工具链插件。',
  ],
  'arduinoCli.failed': ['arduino-cli 执行失败：{reason}', 'arduino-cli 执行失败：{reason}'],
  'arduinoCli.failedSilently': [
    'arduino-cli 执行失败（请检查 CLI 是否安装或查看日志）',
    'arduino-cli 执行失败（请检查 CLI 是否安装或查看日志）',
  ],
  'arduinoCli.invalidName': ['名称无效：{name}', 'Not a valid name: {name}'],
  'arduinoCli.pluginMissing': [
    'Arduino 工具链未安装。请前往 设置 → 插件 → 插件市场 安装「arduino-cli 工具链」后使用。',
    'Arduino 工具链未安装。请前往 设置 → 插件 → 插件市场 安装「arduino-cli 工具链」后使用。',
  ],
  'arduinoCli.pluginOff': [
    'Arduino 工具链已停用。请前往 设置 → 插件 启用「arduino-cli 工具链」。',
    'Arduino 工具链已停用。请前往 设置 → 插件 启用「arduino-cli 工具链」。',
  ],
  'arduinoCli.backendNotReady': [
    'arduino-cli 后端未就绪，请稍后重试，或前往 设置 → 插件 查看后端状态。',
    'arduino-cli 后端未就绪，请稍后重试，或前往 设置 → 插件 查看后端状态。',
  ],
  'arduinoCli.core.needed': [
    '>>> 需要安装 {id} 核心，正在下载（首次使用会自动安装）... <<<',
    '>>> 需要安装 {id} 核心，正在下载（首次使用会自动安装）... <<<',
  ],
  'arduinoCli.core.timedOut': [
    '>>> 核心安装超时，已终止（请检查网络或更换镜像源）<<<',
    '>>> 核心安装超时，已终止（请检查网络或更换镜像源）<<<',
  ],
  'arduinoCli.core.notStarted': [
    '>>> 核心安装失败：无法启动 arduino-cli <<<',
    '>>> 核心安装失败：无法启动 arduino-cli <<<',
  ],
  'arduinoCli.core.installed': ['>>> 核心安装完成 <<<', '>>> 核心安装完成 <<<'],
  'arduinoCli.core.failed': ['>>> 核心安装失败（退出码 {code}）<<<', '>>> 核心安装失败（退出码 {code}）<<<'],
  'arduinoCli.library.timedOut': ['库安装超时（请检查网络）', '库安装超时（请检查网络）'],
  'arduinoCli.library.downloadFailed': ['库 {name} 下载失败', '库 {name} 下载失败'],
  'arduinoCli.library.failed': ['库安装失败 (exit {code})', '库安装失败 (exit {code})'],
  'ai.progress.installingLibrary': ['正在安装库 {name}...', 'Installing library {name}…'],
  'ai.progress.libraryInstalled': ['库 {name} 安装完成', 'Library {name} installed'],
  'ai.progress.libraryUninstalled': ['库 {name} 已卸载', 'Library {name} uninstalled'],
  'ai.progress.installingPlatform': [
    '正在安装平台 {name}（首次需下载工具链，可能较慢）...',
    'Installing platform {name} (the toolchain is downloaded on first use, this can take a while)…',
  ],
  'ai.progress.platformInstalled': ['平台安装结束', 'Platform install finished'],
  'ai.progress.uninstallingPlatform': ['正在卸载平台 {name}...', 'Uninstalling platform {name}…'],
  'ai.progress.platformUninstalled': ['平台卸载结束', 'Platform uninstall finished'],
  'ai.progress.installFailed': ['安装失败', 'Install failed'],
  'ai.progress.uninstallFailed': ['卸载失败', 'Uninstall failed'],
} satisfies Texts
