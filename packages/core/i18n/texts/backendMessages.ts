import type { Texts } from '../lookup.ts'

export const backendMessages = {
  'backend.portTaken': [
    '端口 {port} 被占用但就绪握手失败（可能被无关进程占用）：{message}',
    '端口 {port} 被占用但就绪握手失败（可能被无关进程占用）：{message}',
  ],
  'backend.downloadFailed': [
    '依赖下载失败（可能网络问题），可在插件页重试下载',
    '依赖下载失败（可能网络问题），可在插件页重试下载',
  ],
  'backend.programMissing': ['依赖已下载但二进制仍解析不到', '依赖已下载但二进制仍解析不到'],
  'backend.spawnFailed': ['启动失败: {message}', '启动失败: {message}'],
  'backend.exited': [
    '进程已退出（code={code}），等待 daemon 子进程接管端口…',
    '进程已退出（code={code}），等待 daemon 子进程接管端口…',
  ],
  'backend.noHandover': [
    'daemon 启动失败（父进程已退出，3s 内端口 {port} 未就绪）',
    'daemon 启动失败（父进程已退出，3s 内端口 {port} 未就绪）',
  ],
  'backend.handshakeFailed': ['就绪握手失败: {message}', '就绪握手失败: {message}'],
  'backend.portTimeout': [
    '启动超时（{timeoutMs}ms），端口 {port} 未就绪',
    '启动超时（{timeoutMs}ms），端口 {port} 未就绪',
  ],
  'backend.readyCallbackFailed': ['进程就绪回调失败: {message}', '进程就绪回调失败: {message}'],
  'backend.notAlive': ['启动超时（{timeoutMs}ms），进程未存活', '启动超时（{timeoutMs}ms），进程未存活'],
  'backend.relaunching': [
    '崩溃重启中（{n}/{total}，{delayMs}ms 后）',
    '崩溃重启中（{n}/{total}，{delayMs}ms 后）',
  ],
  'backend.diedEarly': ['进程在就绪握手期间退出', 'The process ended during the handshake'],
  'backend.noneToStart': [
    '插件 {pluginId} 没有可启动的后端',
    'The plugin {pluginId} has no backend to start',
  ],
  'backend.notReady': ['后端 {backendId} 未就绪', 'The backend {backendId} is not ready'],
} satisfies Texts
