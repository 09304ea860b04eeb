import type { Texts } from '../lookup.ts'

/** Why a host may not be contacted. A model reads the Chinese ones. */
export const addressTexts = {
  emptyHost: ['主机名为空', 'The host name is empty'],
  deniedHost: ['主机名 {host} 在拒绝名单内', 'The host name {host} is on the deny list'],
  unsafeAddress: ['目标地址 {host} 为内网/保留地址，已拒绝', '{host} is a private or reserved address'],
  unresolved: ['无法解析主机名 {host}', 'The host name {host} cannot be resolved'],
  noAddress: ['主机名 {host} 无解析结果', 'The host name {host} has no address'],
  unsafeHost: [
    '目标地址 {address}（{host}）为内网/保留地址，已拒绝',
    '{address} ({host}) is a private or reserved address',
  ],
} satisfies Texts
