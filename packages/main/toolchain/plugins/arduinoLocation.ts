/** Where the Arduino CLI and its data are. Ask at every use: the CLI may be installed while the program runs. */
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { findProgram } from '@larkspan/system/findProgram.ts'
import { isFile, textOf } from '@larkspan/system/lookAround.ts'
import { runProcess } from '@larkspan/system/runProcess.ts'
import { appRoot } from '../../base/folders.ts'
import { findDependency } from './dependencyPlaces.ts'
import { loadRegistry } from './registry.ts'

const EXECUTABLE = process.platform === 'win32' ? 'arduino-cli.exe' : 'arduino-cli'
const STAND_IN = join(appRoot, 'tools', 'arduino-cli', 'arduino-cli')
/** What the stand-in builds with. */
const SYSTEM_AVR_CORE = '/usr/share/arduino/hardware/arduino/avr/platform.txt'
const DATA_LINE = /^directories:[ \t]*\r?\n(?:[ \t].*\r?\n)*?[ \t]+data:[ \t]*(\S.*?)\s*$/m
const VERSION_TIMEOUT_MS = 5_000

/** From before 1.0, when the CLI had no `--json`. */
const outdated = new Set<string>()

let isStandInHeld = false

/** While it is held, the stand-in stays although a real CLI has arrived: a build must end with the one that began it. */
export function holdStandIn(isHeld: boolean): void {
  isStandInHeld = isHeld
}

export const isStandInServing = (): boolean => findCLI() === STAND_IN

/** The CLI's executable, or the empty text. A real one always wins over the program's own stand-in. */
export function findCLI(): string {
  if (isStandInHeld) return STAND_IN
  const dependency = fetchedCli()
  const data = getArduinoDataDir()
  const real = [
    ...(dependency ? [join(dependency, EXECUTABLE), dependency] : []).filter(isFile),
    findProgram(EXECUTABLE) ?? '',
    ...[join(data, EXECUTABLE), join(data, 'arduino-cli.exe')].filter(isFile),
  ].find((path) => path && !outdated.has(path))
  return real ?? (isFile(SYSTEM_AVR_CORE) && isFile(STAND_IN) ? STAND_IN : '')
}

/** A copy of the Arduino plugin that did not come with the program, and is off, may have brought anything. */
function fetchedCli(): string | undefined {
  const plugin = loadRegistry().get(ARDUINO_PLUGIN_ID)
  const counts = !plugin || plugin.active || plugin.shippedDigest
  return counts ? findDependency('arduino-cli', ARDUINO_PLUGIN_ID) : undefined
}

/** The same after a look at its version. One that is too old counts as missing from then on, for `findCLI` too. */
export async function findUsableCLI(): Promise<string> {
  for (;;) {
    const path = findCLI()
    if (!path || path === STAND_IN) return path
    const run = await runProcess(path, ['version'], { timeoutMs: VERSION_TIMEOUT_MS })
    if (!run.ok || !/Version: 0\./.test(run.stdout)) return path
    console.warn('[Arduino] An outdated CLI is passed over:', path, run.stdout.trim())
    outdated.add(path)
  }
}

/** The data folder of the CLI that serves. The stand-in's lies beside the real one, whose owner would take its cores for installed. */
export const getServingDataDir = (): string =>
  isStandInServing() ? `${resolve(getArduinoDataDir())}-stand-in` : getArduinoDataDir()

/** The folder in which a real CLI keeps board cores and indexes. The user's own configuration may have moved it. */
export function getArduinoDataDir(): string {
  const [, moved = ''] = DATA_LINE.exec(textOf(getNativeConfigPath()) ?? '') ?? []
  return process.env.ARDUINO_DIRECTORIES_DATA || moved.replace(/^(["'])(.*)\1$/, '$2') || defaultDataDir()
}

/** The configuration that the user has made for the CLI. It is only read. */
export const getNativeConfigPath = (): string =>
  join(process.env.ARDUINO_DIRECTORIES_DATA || defaultDataDir(), 'arduino-cli.yaml')

function defaultDataDir(): string {
  const { LOCALAPPDATA } = process.env
  if (process.platform === 'win32')
    return join(LOCALAPPDATA || join(homedir(), 'AppData', 'Local'), 'Arduino15')
  return join(homedir(), process.platform === 'darwin' ? 'Library/Arduino15' : '.arduino15')
}
