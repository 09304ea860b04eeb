/** The one road by which programs come from the network into our folders. Failures are thrown as messages for the user. */
import { createHash } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'
import { say } from '../language/say.ts'

const MAX_REDIRECTS = 5
const REQUEST_TIMEOUT_MS = 300_000
const REPORT_INTERVAL_MS = 100
/** Where code-hosting services send a request for a release's file. */
const RELEASE_FILE_HOSTS = [
  'foruda.gitee.com',
  'objects.githubusercontent.com',
  'release-assets.githubusercontent.com',
  'github-releases.githubusercontent.com',
]

/** `percent` is absent when the server does not tell the size. */
export type OnProgress = (percent: number | undefined) => void

/** Streams the body into `file` and throws unless it has this digest. The caller removes the file. */
export async function downloadVerified(
  url: string,
  sha256: string,
  file: string,
  onProgress: OnProgress,
): Promise<void> {
  const response = await followRedirects(new URL(url))
  if (!response.ok) {
    await response.body?.cancel()
    throw new Error(say('plugins.download.httpStatus', { status: response.status }))
  }
  if (!response.body) throw new Error(say('plugins.download.noBody'))

  const hash = createHash('sha256')
  const count = progressCounter(Number(response.headers.get('content-length')), onProgress)
  await pipeline(
    response.body,
    async function* (chunks: AsyncIterable<Uint8Array>) {
      for await (const chunk of chunks) {
        hash.update(chunk)
        count(chunk.length)
        yield chunk
      }
    },
    createWriteStream(file),
  )
  const actual = hash.digest('hex')
  if (actual !== sha256.toLowerCase()) {
    throw new Error(
      say('plugins.dependency.wrongDigest', { expected: sha256.slice(0, 12), actual: actual.slice(0, 12) }),
    )
  }
}

/** Only over HTTPS, and only to the same host, one of its sub-domains or a known host of release files. */
export function isAllowedRedirectTarget(from: URL, { protocol, hostname }: URL): boolean {
  const isOwn = hostname === from.hostname || hostname.endsWith(`.${from.hostname}`)
  return protocol === 'https:' && (isOwn || RELEASE_FILE_HOSTS.includes(hostname))
}

async function followRedirects(url: URL, followed = 0): Promise<Response> {
  const response = await fetch(url, { redirect: 'manual', signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS) })
  if (response.status < 300 || response.status >= 400) return response
  await response.body?.cancel()
  if (followed === MAX_REDIRECTS)
    throw new Error(say('plugins.download.tooManyRedirects', { max: MAX_REDIRECTS }))
  const location = response.headers.get('location')
  if (!location) throw new Error(say('plugins.download.noLocation'))
  const target = URL.parse(location, url.href)
  if (!target) throw new Error(say('plugins.download.badLocation', { location: location.slice(0, 80) }))
  if (!isAllowedRedirectTarget(url, target))
    throw new Error(say('plugins.download.foreignHost', { host: target.hostname }))
  return followRedirects(target, followed + 1)
}

function progressCounter(total: number, onProgress: OnProgress): (bytes: number) => void {
  let received = 0
  let reportedAt = 0
  return (bytes) => {
    received += bytes
    if (received !== total && Date.now() - reportedAt < REPORT_INTERVAL_MS) return
    reportedAt = Date.now()
    onProgress(total > 0 ? Math.min(100, Math.round((received / total) * 100)) : undefined)
  }
}
