import type { Texts } from '../lookup.ts'

export const backendMessages = {
  'backend.portTaken': [
    '端口 {port} 被占用但就绪握手失败（可能被无关进程占用）：{message}',
    'Port {port} is in use, but the handshake failed (another program may have it): {message}',
  ],
  'backend.downloadFailed': [
    '依赖下载失败（可能网络问题），可在插件页重试下载',
    'A dependency could not be downloaded (the network may be down). Try again on the plugin’s page.',
  ],
  'backend.programMissing': [
    '依赖已下载但二进制仍解析不到',
    'The dependency was downloaded, but its program was not found',
  ],
  'backend.spawnFailed': ['启动失败: {message}', 'Could not start: {message}'],
  'backend.exited': [
    '进程已退出（code={code}），等待 daemon 子进程接管端口…',
    'The process has ended (code={code}); waiting for its daemon to take over the port…',
  ],
  'backend.noHandover': [
    'daemon 启动失败（父进程已退出，3s 内端口 {port} 未就绪）',
    'The daemon did not start (its parent has ended, and port {port} was not ready within 3 s)',
  ],
  'backend.handshakeFailed': ['就绪握手失败: {message}', 'The handshake failed: {message}'],
  'backend.portTimeout': [
    '启动超时（{timeoutMs}ms），端口 {port} 未就绪',
    'The start timed out ({timeoutMs} ms): port {port} is not ready',
  ],
  'backend.readyCallbackFailed': [
    '进程就绪回调失败: {message}',
    'The process started, but could not be set up: {message}',
  ],
  'backend.notAlive': [
    '启动超时（{timeoutMs}ms），进程未存活',
    'The start timed out ({timeoutMs} ms): the process is not running',
  ],
  'backend.relaunching': [
    '崩溃重启中（{n}/{total}，{delayMs}ms 后）',
    'Restarting after a crash ({n}/{total}, in {delayMs} ms)',
  ],
  'backend.coolingDown': [
    '崩溃冷却中（距上次失败 {sinceFailureMs}ms < {cooldownMs}ms），跳过重启',
    'Not restarted so soon after a crash ({sinceFailureMs} ms < {cooldownMs} ms)',
  ],
  'backend.freePort': ['动态端口：已分配空闲端口 {port}', 'Free port: {port}'],
  'backend.adopted': [
    '复用已有服务 127.0.0.1:{port}',
    'Using the service that already runs at 127.0.0.1:{port}',
  ],
  'backend.downloading': [
    '二进制未找到，触发依赖下载…',
    'The program was not found; downloading the dependencies…',
  ],
  'backend.daemonReady': [
    'daemon 就绪 127.0.0.1:{port}（pid {pid}）',
    'The daemon is ready at 127.0.0.1:{port} (pid {pid})',
  ],
  'backend.processReady': ['进程就绪（pid {pid}）', 'The process is ready (pid {pid})'],
  'backend.portClosed': [
    'daemon 端口关闭，判定进程退出，准备重启',
    'The daemon’s port has closed, so it has ended; restarting',
  ],
  'backend.processGone': ['进程已退出，判定后端停止，准备重启', 'The process has ended; restarting'],
  'backend.relaunchDelay': ['自动重启延迟 {delayMs}ms', 'Restarting in {delayMs} ms'],
  'backend.diedEarly': ['进程在就绪握手期间退出', 'The process ended during the handshake'],
  'backend.noneToStart': [
    '插件 {pluginId} 没有可启动的后端',
    'The plugin {pluginId} has no backend to start',
  ],
  'backend.notReady': ['后端 {backendId} 未就绪', 'The backend {backendId} is not ready'],
  'stdio.undeclared': [
    '插件 {pluginId} 未声明 stdio 后端 {backendId}',
    'The plugin {pluginId} declares no stdio backend {backendId}',
  ],
  'stdio.noToolchain': [
    '工具链尚未就绪：请先在插件「目标与工具链」视图完成检测（或一键安装/手动设路径）后重试',
    'The toolchain is not ready: detect it, install it or choose its folder in the plugin’s toolchain view, then try again',
  ],
  'stdio.failed': ['stdio 后端错误: {error}', 'The stdio backend failed: {error}'],
  'stdio.ended': ['stdio 后端已退出', 'The stdio backend has ended'],
  'stdio.tooMuchOutput': [
    'stdio 后端没有回答，却输出了超过 {limit} MB，已被结束',
    'The stdio backend printed more than {limit} MB without an answer, and was ended',
  ],
  'stdio.stopped': ['stdio 后端已停止', 'The stdio backend was stopped'],
  'stdio.kconfigTimedOut': [
    'kconfserver 请求超时（{timeoutMs}ms）',
    'kconfserver timed out ({timeoutMs} ms)',
  ],
  'stdio.timedOut': ['stdio 后端请求超时（{timeoutMs}ms）', 'The stdio backend timed out ({timeoutMs} ms)'],
  'stdio.badId': ['backendId 非法', 'The backendId is not valid'],
} satisfies Texts
