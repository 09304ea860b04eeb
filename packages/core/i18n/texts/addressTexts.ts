import type { Texts } from '../lookup.ts'

/** Why a host or an address of the web may not be contacted. */
export const addressTexts = {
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
