/** Builds the page with Vite, unless nothing that it is made from has changed since the last time. */
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { root, runNode } from './setup.mjs'

const SOURCES = ['package-lock.json', 'packages/renderer', 'packages/page-bridge', 'packages/core']
const NOT_SOURCES = /^(dist|node_modules)$|\.test\.tsx?$/
const STAMP = join(root, 'packages/renderer/dist/.built-from')

/** Throws when the build fails; Vite has then said why. */
export function buildPage() {
  const fingerprint = createHash('sha256')
    .update(SOURCES.flatMap((source) => describe(join(root, source))).join('\n'))
    .digest('hex')
  if (existsSync(STAMP) && readFileSync(STAMP, 'utf8') === fingerprint) return
  console.log('Building the page…')
  // A test run sets NODE_ENV, and would otherwise leave React's slow development build behind.
  const env = { ...process.env, NODE_ENV: 'production' }
  if (
    runNode(['node_modules/vite/bin/vite.js', 'build', 'packages/renderer', '--logLevel', 'warn'], {
      env,
    }) !== 0
  )
    throw new Error('The page could not be built')
  writeFileSync(STAMP, fingerprint)
}

function describe(path) {
  const found = statSync(path, { throwIfNoEntry: false })
  if (!found?.isDirectory()) return [`${path} ${found?.size} ${found?.mtimeMs}`]
  return readdirSync(path)
    .filter((name) => !NOT_SOURCES.test(name))
    .flatMap((name) => describe(join(path, name)))
}
