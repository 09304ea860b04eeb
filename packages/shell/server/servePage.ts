/** Serves the workbench's own files, which are no secret: built, or in development through Vite. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ShellOptions } from '../openWindow.ts'
import type { LoopbackServer, Respond } from './LoopbackServer.ts'
import { pathOf, sendContent, sendFile } from './sendFile.ts'

/** Their names hold a hash of their content, and only what the browser caches keeps its compiled code. */
const ASSET_HEADERS = { 'Cache-Control': 'public, max-age=31536000, immutable' }

/** Answers the function that stops it. */
export async function servePage(server: LoopbackServer, options: ShellOptions): Promise<() => Promise<void>> {
  const vite = options.dev ? await startVite(server, options.pageFolder) : undefined
  const respond = vite?.middlewares ?? serveBuilt(options)
  // `frame-src` holds for wherever a frame goes later, too: a plugin's view cannot leave for the web.
  const frames = `frame-ancestors 'none'; frame-src http://*.localhost:${server.port} blob:`
  // The page shows what models and strangers wrote, and holds the bridge. Only Vite needs a script in the document.
  const scripts = `script-src 'self'${vite ? " 'unsafe-inline' blob:" : ''}; object-src 'none'; base-uri 'none'`
  // A diagram can name a picture, and the address alone would carry a project's secrets away.
  const looks = ['img-src', 'media-src', 'font-src'].map((kind) => `${kind} 'self' data: blob:`).join('; ')
  const policy = `${frames}; ${scripts}; ${looks}; style-src 'self' 'unsafe-inline'`
  server.serve(
    (host) => server.pageHosts.includes(host),
    (request, response) => respond(request, response.setHeader('Content-Security-Policy', policy)),
  )
  return async () => vite?.close()
}

function serveBuilt({ pageFolder, language, theme }: ShellOptions): Respond {
  const folder = join(pageFolder, 'dist')
  return (request, response) => {
    const path = pathOf(request)
    if (path !== '/')
      return sendFile(response, folder, path, path.startsWith('/assets/') ? ASSET_HEADERS : {})
    // At once: the first wait for a file takes Node a while, and all of the window waits for this one.
    const page = readFileSync(join(folder, 'index.html'), 'utf8')
    const opening = `<html lang="${language()}" data-theme="${theme()}">`
    sendContent(response, 'index.html', Buffer.from(page.replace(/<html[^>]*>/, opening)))
  }
}

async function startVite(server: LoopbackServer, root: string) {
  const { createServer } = await import('vite')
  return createServer({ root, server: { middlewareMode: true, hmr: { server: server.http }, cors: false } })
}
