/** Imports point down the floors: a file may use its own folder and those on lower floors. Tests may use all. */
import { globSync, readFileSync } from 'node:fs'
import { posix, sep } from 'node:path'

/** From the ground up. Folders on one floor know nothing of each other, and one that is not named stands on the roof. */
const FLOORS = {
  'packages/main': [
    ['base'],
    ['workspace'],
    ['toolchain'],
    ['git', 'product', 'account'],
    ['agent'],
    ['unattended'],
    ['app'],
  ],
  'packages/main/toolchain': [
    ['plugins'],
    ['serial'],
    ['backends', 'detection'],
    ['arduino', 'mcp', 'mqtt', 'stdioBackends'],
    ['pluginChanges', 'pluginViews', 'lsp'],
    ['pluginTools'],
  ],
  'packages/renderer': [['base'], ['features'], ['app']],
  'packages/renderer/features': [
    ['editor', 'modelAccess', 'circuitCanvas', 'skills', 'sound'],
    ['explorer', 'plugins', 'terminal', 'circuitEditor', 'voice'],
    ['toolchain', 'product', 'simulator'],
    ['device'],
    ['chat', 'serial', 'pluginViews'],
  ],
}

for (const [house, floors] of Object.entries(FLOORS)) {
  const folderOf = (path) => (path.startsWith(`${house}/`) ? path.slice(house.length + 1).split('/')[0] : '')
  const floorOf = (folder) => {
    const floor = floors.findIndex((folders) => folders.includes(folder))
    return floor === -1 ? floors.length : floor
  }
  for (const found of globSync(`${house}/*/**/*.{ts,tsx}`)) {
    const file = found.replaceAll(sep, '/')
    if (/\.test\.ts$|\/testing\//.test(file)) continue
    const here = folderOf(file)
    for (const [, target] of readFileSync(file, 'utf8').matchAll(/\b(?:from|import)[\s(]*'(\.[^']+)'/g)) {
      const there = folderOf(posix.join(posix.dirname(file), target))
      if (!there || there === here || floorOf(there) < floorOf(here)) continue
      console.log(`${file} imports ${target}, but ${there} is not below ${here}.`)
      process.exitCode = 1
    }
  }
}
