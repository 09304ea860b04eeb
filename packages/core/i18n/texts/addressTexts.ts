import type { Texts } from '../lookup.ts'

/** Why an address may not be contacted. */
export const addressTexts = {
  notUrl: ['{label} 不是合法 URL：{base}', '{label} is not a valid URL: {base}'],
  notEncrypted: [
    '{label} 必须为 https 地址（{base} 会以明文传输 API key，已拒绝）',
    '{label} must be an https address: {base} would send the key unencrypted',
  ],
  notAllowed: [
    '目标主机 {host} 不在允许的域名白名单内（allowed_domains={entries}）',
    'The host {host} is not on the list of allowed domains (allowed_domains={entries})',
  ],
  nothing: ['(空)', '(none)'],
  emptyHost: ['主机名为空', 'The host name is empty'],
  deniedHost: ['主机名 {host} 在拒绝名单内', 'The host name {host} is on the deny list'],
  unsafeAddress: ['目标地址 {host} 为内网/保留地址，已拒绝', '{host} is a private or reserved address'],
  unresolved: ['无法解析主机名 {host}', 'The host name {host} cannot be resolved'],
  noAddress: ['主机名 {host} 无解析结果', 'The host name {host} has no address'],
  emptyUrl: ['URL 不能为空', 'The URL is empty'],
  longUrl: ['URL 过长（>{max} 字符）', 'The URL is longer than {max} characters'],
  badUrl: ['URL 格式无效', 'The URL is not valid'],
  notHttp: [
    '仅支持 http/https 地址（收到 {protocol}）',
    'Only http and https addresses can be fetched (this is {protocol})',
  ],
  urlWithPassword: [
    'URL 不能包含内嵌凭据（user:pass@）',
    'The URL must not hold a name and password (user:pass@)',
  ],
  unsafeHost: [
    '目标地址 {address}（{host}）为内网/保留地址，已拒绝',
    '{address} ({host}) is a private or reserved address',
  ],
} satisfies Texts
