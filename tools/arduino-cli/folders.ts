/** Where things are kept, by the Arduino CLI's rules: an environment variable, else its settings file, else a default. */
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'

const { env } = process
const settings =
  env.ARDUINO_CONFIG_FILE && existsSync(env.ARDUINO_CONFIG_FILE)
    ? readFileSync(env.ARDUINO_CONFIG_FILE, 'utf8')
    : ''

const realDataFolder =
  env.ARDUINO_DIRECTORIES_DATA || directorySetting('data') || join(homedir(), '.arduino15')

/** Holds the installed platforms: beside a real Arduino CLI's folder, which would take them for its own. */
export const dataFolder = `${resolve(realDataFolder)}-stand-in`

/** Holds the libraries that come with an IDE. Without this setting a command line knows none. */
export const builtinLibrariesSetting = directorySetting('libraries')

/** Holds the user's libraries. */
export const librariesFolder = join(
  env.ARDUINO_DIRECTORIES_USER || directorySetting('user') || join(homedir(), 'Arduino'),
  'libraries',
)

/** Holds the compiled cores and the sketches' build folders. */
export const cacheFolder =
  env.ARDUINO_BUILD_CACHE_PATH || join(env.XDG_CACHE_HOME || join(homedir(), '.cache'), 'arduino', 'stand-in')

/** The stand-in's own index of platforms and libraries. */
export const indexFolder = join(import.meta.dirname, 'index')

/** The names of a folder's visible sub-folders, in order; none when it does not exist. */
export const subfolders = (folder: string): string[] =>
  visibleNames(folder).filter((name) =>
    statSync(join(folder, name), { throwIfNoEntry: false })?.isDirectory(),
  )

/** The paths of a folder's visible files, in order; none when it does not exist. */
export const filesIn = (folder: string): string[] =>
  visibleNames(folder)
    .map((name) => join(folder, name))
    .filter((path) => statSync(path, { throwIfNoEntry: false })?.isFile())

/** The same with the files of all folders below it. */
export const filesBelow = (folder: string): string[] => [
  ...filesIn(folder),
  ...subfolders(folder).flatMap((name) => filesBelow(join(folder, name))),
]

function visibleNames(folder: string): string[] {
  if (!statSync(folder, { throwIfNoEntry: false })?.isDirectory()) return []
  return readdirSync(folder)
    .filter((name) => !name.startsWith('.'))
    .sort()
}

/** Reads one value below `directories:` as YAML does: in quotes, or plain up to a comment. */
function directorySetting(key: string): string | undefined {
  const value = new RegExp(`^directories:\\s*\\n(?: +.*\\n)*? +${key}: +(.*)`, 'm')
    .exec(settings)?.[1]
    ?.trim()
  if (value?.startsWith('"')) return JSON.parse(value)
  if (value?.startsWith("'")) return value.slice(1, -1).replaceAll("''", "'")
  return value?.replace(/\s+#.*/, '')
}
