import type { Texts } from '../lookup.ts'

/** The connections of plugins to MQTT brokers. */
export const mqttMessages = {
  'mqtt.connectTimedOut': ['连接超时({seconds}s)', 'The connection timed out ({seconds} s)'],
  'mqtt.ended': ['连接已断开', 'The connection has ended'],
  'mqtt.notReady': [
    '连接未就绪：{url}。请检查服务器是否在运行',
    'Not connected to {url}. Check whether the broker runs',
  ],
  'mqtt.publishFailed': ['发布失败: {error}', 'Could not publish: {error}'],
  'mqtt.noAnswer': ['响应超时({timeoutMs}ms)', 'The answer timed out ({timeoutMs} ms)'],
  'mqtt.clientNotReady': [
    'MQTT 连接未就绪：{name} 正在等待后端 {backend} 启动',
    'The MQTT connection {name} waits for the backend {backend}, which does not run',
  ],
  'mqtt.lost': ['连接断开', 'The connection broke off'],
  'mqtt.gaveUp': ['重连失败（{max} 次后放弃）', 'Could not connect again (gave up after {max} attempts)'],
  'mqtt.insecure.plaintext': ['警告:明文未加密', 'Warning: not encrypted'],
  'mqtt.insecure.cert': ['警告:证书未校验', 'Warning: the certificate is not checked'],
  'mqtt.undeclared': [
    '插件 {pluginId} 的 MQTT 连接「{server}」未配置',
    'The plugin {pluginId} has no MQTT connection "{server}"',
  ],
  'mqtt.noTopic': [
    '缺少 topic（工具 {op} 需 topic 或 {topicArg} 参数）',
    'The topic is missing ({op} needs topic or the argument {topicArg})',
  ],
  'mqtt.badPayload': [
    'request 需 JSON 对象 payload（模板/参数未生成合法 JSON）',
    'request needs a JSON object as its payload (the template or the arguments gave no valid JSON)',
  ],
  'mqtt.noObject': ['request 需 JSON 对象 payload', 'request needs a JSON object as its payload'],
  'mqtt.noMatch': ['(无匹配消息)', '(no message matches)'],
  'mqtt.noSnapshot': ['(尚未收到 {topic} 的快照)', '(nothing has arrived yet for {topic})'],
  'mqtt.unknownOp': ['未知 mqtt op "{op}"', 'Unknown mqtt op "{op}"'],
  'mqtt.subscriptions': ['订阅 {n}', 'subscriptions: {n}'],
  'mqtt.kept': ['缓冲 {n} 条/{kb}KB', 'kept messages: {n} ({kb} KB)'],
  'mqtt.latest': ['最近消息 {time}', 'latest message: {time}'],
  'mqtt.none': ['无', 'none'],
  'mqtt.state': ['MQTT {name}（{url}）: {state}', 'MQTT {name} ({url}): {state}'],
  'mqtt.noArgument': ['缺少参数 {payloadArg}', 'The argument {payloadArg} is missing'],
  'mqtt.noPluginId': ['缺少插件 id', 'The plugin’s id is missing'],
  'mqtt.badScheme': ['协议非法「{scheme}」', 'The scheme "{scheme}" is not allowed'],
  'mqtt.forbiddenHost': [
    '目标主机「{host}」被禁止（云元数据/保留地址）',
    'The host "{host}" may not be contacted (a cloud’s metadata, or a reserved address)',
  ],
  'mqtt.notEncrypted': [
    '公网 broker 禁止明文连接（须 mqtts/tls/wss，或显式 allowInsecure）: {url}',
    'A public broker needs mqtts, tls or wss, or allowInsecure: {url}',
  ],
  'mqtt.badTopic': ['topic 非法: {problem}', 'The topic is not valid: {problem}'],
  'mqtt.topicNotAllowed': [
    'topic 不在发布白名单: {topic}',
    'The topic is not among allowedPublishTopics: {topic}',
  ],
  'mqtt.credentials': [
    'url 不允许内嵌用户名/密码（凭据须经 options 传入）',
    'The url must not hold a name and password (pass them in options)',
  ],
  'mqtt.badIPv6': ['url IPv6 地址格式非法', 'The IPv6 address in the url is not valid'],
  'mqtt.noHost': ['url 缺少主机', 'The url names no host'],
  'mqtt.topic.empty': ['topic 为空', 'it is empty'],
  'mqtt.topic.long': ['topic 超长（>{max} 字节）', 'it is longer than {max} bytes'],
  'mqtt.topic.null': ['topic 含空字符', 'it holds a null character'],
  'mqtt.topic.wildcard': ['publish 不允许通配符 #/+', 'the wildcards # and + cannot be published to'],
  'mqtt.topic.reserved': [
    'publish 不允许 $ 保留前缀（$SYS/$share）',
    'topics that begin with $ are reserved ($SYS, $share)',
  ],
  'mqtt.topic.emptyLevel': ['publish 不允许空 topic 段', 'it has an empty level'],
  'mqtt.config.noName': ['MQTT 连接缺少 name', 'An MQTT connection has no name'],
  'mqtt.config.noUrl': ['MQTT 连接「{name}」缺少 url', 'The MQTT connection "{name}" has no url'],
  'mqtt.config.badUrl': [
    'MQTT 连接「{name}」的 {rule}: {url}',
    'The MQTT connection "{name}": {rule}: {url}',
  ],
  'mqtt.config.noHost': [
    'MQTT 连接「{name}」的 url 缺少主机: {url}',
    'The url of the MQTT connection "{name}" names no host: {url}',
  ],
  'mqtt.urlRule': [
    'url 协议非法（须 mqtt/mqtts/ws/wss/tcp/tls:// 开头）',
    'the url must begin with mqtt, mqtts, ws, wss, tcp or tls://',
  ],
} satisfies Texts
