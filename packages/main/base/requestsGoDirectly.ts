/** False while a proxy is in force, which this process and its children know from their environment. */
export function requestsGoDirectly(): boolean {
  return !['HTTP_PROXY', 'HTTPS_PROXY', 'http_proxy', 'https_proxy'].some((name) => process.env[name])
}
