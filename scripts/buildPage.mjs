/** Builds what the browser runs, unless nothing that it is made from has changed since the last time. */
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './places.mjs'
import { runNode } from './setup.mjs'

const SOURCES = [
  'package-lock.json',
  'scripts',
  'packages/renderer',
  'packages/page-bridge',
  'packages/core',
  'packages/emulator',
]
const NOT_SOURCES = /^(\..*|dist|node_modules)$|\.test\.tsx?$/

const WORKBENCH = {
  name: 'the page',
  folder: 'packages/renderer/dist',
  command: ['node_modules/vite/bin/vite.js', 'build', 'packages/renderer', '--logLevel', 'warn'],
}
const ARDUINO_VIEWS = {
  name: "the Arduino plugin's views",
  folder: 'resources/plugins/arduino-cli-toolchain/ui',
  command: ['scripts/buildArduinoViews.mjs'],
}

/** In development the workbench is served from its sources. Throws when a build fails; Vite has then said why. */
export function buildPage({ isDevelopment = false } = {}) {
  const fingerprint = fingerprintOf(SOURCES)
  // A test run sets NODE_ENV, and would otherwise leave React's slow development build behind.
  const env = { ...process.env, NODE_ENV: 'production' }

  for (const { name, folder, command } of isDevelopment ? [ARDUINO_VIEWS] : [WORKBENCH, ARDUINO_VIEWS]) {
    const stamp = join(root, folder, '.built-from')
    if (existsSync(stamp) && readFileSync(stamp, 'utf8') === fingerprint) continue
    console.log(`Building ${name}…`)
    if (runNode(command, { env }) !== 0) throw new Error(`Could not build ${name}`)
    writeFileSync(stamp, fingerprint)
  }
}

/** Changes with each of these files and folders, but not with what is built from them. */
export const fingerprintOf = (sources) =>
  createHash('sha256')
    .update(sources.flatMap((source) => describe(join(root, source))).join('\n'))
    .digest('hex')

function describe(path) {
  const found = statSync(path, { throwIfNoEntry: false })
  if (!found?.isDirectory()) return [`${path} ${found?.size} ${found?.mtimeMs}`]
  return readdirSync(path)
    .filter((name) => !NOT_SOURCES.test(name))
    .flatMap((name) => describe(join(path, name)))
}
