/** The addresses of services to which a key or a token is sent. */

const LOCAL_HOST = /^(localhost|127(\.\d+){3}|\[::1\])$/

/** Throws a message that begins with the label unless a credential would travel encrypted, or not at all. */
export function assertHttpsOrLocal(base: string, label: string): void {
  const url = URL.parse(base)
  if (!url) throw new Error(`${label} 不是合法 URL：${base}`)
  if (url.protocol !== 'https:' && !LOCAL_HOST.test(url.hostname)) {
    throw new Error(`${label} 必须为 https 地址（${base} 会以明文传输 API key，已拒绝）`)
  }
}

export const stripTrailingSlash = (url = ''): string => url.replace(/\/+$/, '')
