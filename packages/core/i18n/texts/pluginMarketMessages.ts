import type { Texts } from '../lookup.ts'

/** What comes from the market, and the toolchains that plugins install. */
export const pluginMarketMessages = {
  'market.noAddress': [
    '未配置账号服务地址，插件市场不可用',
    'There is no plugin market: no account service is set',
  ],
  'market.unreachable': ['无法连接插件市场', 'The market cannot be reached'],
  'market.notFound': ['市场未找到插件「{id}」', 'The market has no plugin "{id}"'],
  'market.badId': [
    '非法插件 id（需小写字母/数字/连字符）',
    'Invalid plugin id (lower-case letters, digits and hyphens only)',
  ],
  'market.badUrl': [
    '非法的插件下载地址（仅接受官方市场源）',
    "The download address is refused: it is not the market's own",
  ],
  'market.noDigest': [
    '市场条目未声明 SHA-256 校验和，已拒绝下载',
    'The market gives no SHA-256 digest for this plugin, so it is not downloaded',
  ],
  'market.httpStatus': ['插件下载失败 HTTP {status}', 'The plugin could not be downloaded: HTTP {status}'],
  'installer.undeclared': ['插件未声明 installer', 'The plugin declares no installer'],
  'installer.noDigest': [
    'installer 未声明 SHA-256 校验和，已拒绝下载',
    'The installer declares no SHA-256 digest and is not downloaded',
  ],
  'installer.noFileName': [
    'installer 缺少 fileName（zip 便携版需声明）',
    'The installer lacks the fileName that an archive needs',
  ],
  'installer.badDepName': [
    'installer.depName 非法（须单段标识符）',
    'installer.depName must be one plain name',
  ],
  'installer.badFileName': ['installer 文件名非法', "The installer's file name is invalid"],
  'installer.noMatch': ['在 {url} 未找到匹配 {pattern} 的便携版', 'Nothing at {url} matches {pattern}'],
  'installer.listingStatus': [
    '获取目录失败（HTTP {status}）',
    'The listing could not be fetched (HTTP {status})',
  ],
  'installer.archiveFailed': ['下载便携版失败: {reason}', 'The toolchain could not be downloaded: {reason}'],
  'installer.programStatus': [
    '下载安装器失败（HTTP {status}）',
    'The installer could not be downloaded (HTTP {status})',
  ],
  'installer.programFailed': ['下载安装器失败: {reason}', 'The installer could not be downloaded: {reason}'],
  'installer.notStarted': [
    '启动安装器失败: {reason}（可能被杀毒软件拦截或没有执行权限）',
    'The installer did not start: {reason} (a virus scanner may have stopped it)',
  ],
} satisfies Texts
