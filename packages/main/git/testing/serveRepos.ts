/** For tests: git's own HTTP server behind https and a password. */
import { execFileSync, spawnSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { onTestFinished, vi } from 'vitest'

interface Options {
  /** "user:token" */
  login?: string
  redirectTo?: string
}

/** `logins` fills with what each request has shown, the empty text for nothing. */
export async function serveRepos(folder: string, { login, redirectTo }: Options) {
  const [key, cert] = [join(folder, 'key.pem'), join(folder, 'cert.pem')]
  const selfSigned = 'req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -subj /CN=localhost'
  execFileSync('openssl', [...selfSigned.split(' '), '-keyout', key, '-out', cert], { stdio: 'ignore' })
  vi.stubEnv('GIT_SSL_NO_VERIFY', '1')
  vi.stubEnv('no_proxy', '*')

  const logins: string[] = []
  const server = createServer({ key: readFileSync(key), cert: readFileSync(cert) }, (request, response) => {
    const shown = atob(request.headers.authorization?.replace('Basic ', '') ?? '')
    logins.push(shown)
    if (redirectTo) response.writeHead(302, { location: redirectTo + request.url }).end()
    else if (shown !== login) response.writeHead(401, { 'www-authenticate': 'Basic realm="git"' }).end()
    else void runBackend(folder, request, response)
  })
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening))
  onTestFinished(() => void server.close())
  return { origin: `https://127.0.0.1:${(server.address() as AddressInfo).port}`, logins }
}

async function runBackend(folder: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const url = new URL(request.url ?? '', 'https://localhost')
  const env = {
    ...process.env,
    GIT_PROJECT_ROOT: folder,
    GIT_HTTP_EXPORT_ALL: '1',
    REMOTE_USER: 'someone',
    PATH_INFO: url.pathname,
    QUERY_STRING: url.search.slice(1),
    REQUEST_METHOD: request.method,
    CONTENT_TYPE: request.headers['content-type'],
    HTTP_CONTENT_ENCODING: request.headers['content-encoding'],
  }
  const { stdout } = spawnSync('git', ['http-backend'], { env, input: await buffer(request) })
  const headEnd = stdout.indexOf('\r\n\r\n')
  const head = stdout.subarray(0, headEnd).toString().split('\r\n')
  const { Status = '200', ...headers } = Object.fromEntries(head.map((line) => line.split(': ')))
  response.writeHead(Number.parseInt(Status, 10), headers).end(stdout.subarray(headEnd + 4))
}
