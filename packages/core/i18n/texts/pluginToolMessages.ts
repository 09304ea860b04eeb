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
  'capability.notBuilt': [
    '终端中的编译失败（退出码 {code}），没有上传',
    'The compile in the terminal failed (exit code {code}), so nothing was uploaded',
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
  'cli.notStarted': ['命令启动失败: {error}', 'The command did not start: {error}'],
  'cli.empty': ['cli.command 为空', 'cli.command is empty'],
  'cli.noProgram': ['无法解析可执行文件 {command}', 'There is no program for {command}'],
  'cli.timedOut': [
    '命令超时（{timeoutMs}ms），已终止',
    'The command timed out ({timeoutMs} ms) and was ended',
  ],
  'cli.failed': ['命令执行失败: {error}', 'The command did not run: {error}'],
  'cli.launched': ['(已启动，启动器正常退出)', '(Started; the launcher has ended)'],
  'cli.endedAtOnce': [
    '命令启动后立即退出（exit {code}）——请检查可执行文件路径/运行库是否完整',
    'The program ended right after its start (exit {code}). Check its path, and whether its libraries are complete',
  ],
  'cli.started': ['(已启动进程 pid={pid})', '(Started, pid {pid})'],
  'cli.cancelled': ['(命令已被用户取消)', '(The command was cancelled)'],
  'output.saved': [
    '完整 {n} 字符已保存至 {path}，可用 read_file 读取',
    'all {n} character(s) are in {path}, which read_file can read',
  ],
  'output.length': ['共 {n} 字符', '{n} character(s) in all'],
  'output.none': ['(无输出)', '(no output)'],
  'output.lines': ['... (共 {n} 行，已截断)', '... ({n} line(s) in all)'],
  'output.moreMatches': [
    '... (共 {total} 个匹配，已显示前 {shown}。可细化 query)',
    '... ({total} match; the first {shown} are shown. Narrow the query)',
  ],
  'output.noField': ['(字段 {pick} 不存在)', '(There is no field {pick})'],
  'cli.inTerminal': ['(已在终端打开: {command})', '(Opened in the terminal: {command})'],
  'pluginTools.label': ['插件 {pluginId} 的工具 {name}', 'the tool {name} of the plugin {pluginId}'],
  'pluginTools.noBlock': [
    '{label} 声明 transport {transport} 但缺少 {transport} 字段',
    '{label} names the transport {transport} but has no block {transport}',
  ],
  'pluginTools.services': ['{error}。可用服务：{services}', '{error}. Services: {services}'],
  'call.cancelled': ['(调用已被用户取消)', '(The call was cancelled)'],
  'http.scheme': ['http.url 必须为 http(s):// 开头', 'http.url must begin with http(s)://'],
  'http.cancelled': ['(HTTP 请求已被用户取消)', '(The HTTP request was cancelled)'],
  'http.timedOut': ['HTTP 请求超时（{timeoutMs}ms）', 'The HTTP request timed out ({timeoutMs} ms)'],
  'http.webPage': [
    '服务器返回的是网页，而不是数据。请检查地址',
    'the server answers with a web page. Check the address',
  ],
  'http.failed': ['HTTP 请求失败: {error}', 'The HTTP request failed: {error}'],
  'http.redirectRefused': ['重定向目标被拒绝: {error}', 'A redirect was refused: {error}'],
  'http.redirects': ['HTTP 重定向次数过多（>{max}）', 'Too many redirects (more than {max})'],
  'http.noLocation': [
    'HTTP 重定向（{status}）无 location，已拒绝跟随',
    'The redirect (HTTP {status}) names no address',
  ],
  'http.badLocation': ['HTTP 重定向 location 非法', 'The redirect names an address that is not valid'],
  'http.badUrl': ['url 展开后非法', 'The url is not valid once its values are filled in'],
  'http.badScheme': ['url 必须为 http(s)://', 'The url must begin with http(s)://'],
  'http.credentials': [
    'url 不能包含内嵌凭据（user:pass@）',
    'The url must not hold a name and password (user:pass@)',
  ],
  'output.cut': ['输出过长已截断，{where}', 'cut: {where}'],
  'output.cutBody': ['响应过长已截断，{where}', 'the answer is cut: {where}'],
  'grpc.noConnection': [
    '无法连接插件 {pluginId} 后端（127.0.0.1:{port}）: {error}',
    'Could not connect to the backend of the plugin {pluginId} (127.0.0.1:{port}): {error}',
  ],
  'grpc.cancelled': ['(gRPC 调用已被用户取消)', '(The gRPC call was cancelled)'],
  'grpc.failed': [
    'gRPC {service}.{method} 调用失败: {error}',
    'The gRPC call {service}.{method} failed: {error}',
  ],
  'grpc.timedOut': [
    'gRPC 流式调用超时（{seconds}s 无结束）。已取消。',
    'The gRPC stream timed out after {seconds} s and was cancelled.',
  ],
  'grpc.brokeOff': ['gRPC 流式调用中断: {error}', 'The gRPC stream broke off: {error}'],
  'grpc.notReady': [
    '插件 {pluginId} 的 gRPC 后端未就绪（backend {backendId}）。请检查插件后端状态。',
    'The gRPC backend {backendId} of the plugin {pluginId} is not ready. Check its state.',
  ],
  'grpc.noService': [
    '插件 {pluginId} 的 proto 中未找到服务 "{service}"。可用服务：{known}',
    'The service "{service}" was not found in the proto file of the plugin {pluginId}. Services: {known}',
  ],
  'grpc.none': ['(无)', '(none)'],
  'grpc.noMethod': [
    '服务 {service} 中未找到方法 "{method}"。可用：{known}',
    'The service {service} has no method "{method}". Methods: {known}',
  ],
  'grpc.streaming': [
    '方法 {method} 是 client-streaming / bidi，暂不支持（仅支持 unary 与 server-streaming）。',
    'The method {method} takes a stream (client-streaming or bidi), which is not supported: only unary and server-streaming are.',
  ],
  'grpc.noFolder': ['插件 {pluginId} 目录不存在', 'The folder of the plugin {pluginId} does not exist'],
  'grpc.outside': [
    '插件 {pluginId} 的 proto 路径越出插件目录: {proto}',
    'The proto path of the plugin {pluginId} leads out of its folder: {proto}',
  ],
  'grpc.noProto': [
    '插件 {pluginId} 缺少 proto 文件: {proto}（请在 manifest.grpc.proto 声明插件内 .proto 相对路径）',
    'The plugin {pluginId} lacks the file {proto} (name it in grpc.proto of its manifest, as a path inside the plugin)',
  ],
  'grpc.badProto': [
    '插件 {pluginId} 的 proto 加载失败: {error}\n提示：proto 若 import 了 google/rpc 等类型，需随插件自带或调整 includeDirs',
    'The proto file of the plugin {pluginId} could not be loaded: {error}\nIf it imports types such as google/rpc, ship them with the plugin or set includeDirs',
  ],
} satisfies Texts
