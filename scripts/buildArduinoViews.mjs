/**
 * Builds the Arduino plugin's pages from `packages/renderer/features/arduinoViews`, so that they share the workbench's kit and
 * tokens. A plugin's page may load no script or style sheet, so each becomes one file with everything inside.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { build } from 'vite'
import { root } from './places.mjs'

const SOURCES = join(root, 'packages/renderer/features/arduinoViews')
const TARGET = join(root, 'resources/plugins/arduino-cli-toolchain/ui')

mkdirSync(TARGET, { recursive: true })
await Promise.all(['libraries', 'platforms'].map(buildView))

async function buildView(name) {
  const { output } = await build({
    root: SOURCES,
    configFile: false,
    logLevel: 'warn',
    plugins: [react()],
    build: {
      write: false,
      target: 'esnext',
      assetsInlineLimit: () => true,
      rolldownOptions: { input: join(SOURCES, `${name}.tsx`) },
    },
  })
  const script = output[0].code.replaceAll(/<(?=\/script|!--)/gi, '\\x3C')
  const style = output.find(({ fileName }) => fileName.endsWith('.css')).source
  writeFileSync(
    join(TARGET, `${name}.html`),
    `<!doctype html><meta charset="utf-8"><style>${style}</style><div id="root"></div><script type="module">${script}</script>\n`,
  )
}
