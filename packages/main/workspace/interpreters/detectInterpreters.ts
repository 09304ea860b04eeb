/** Finding the interpreters and compilers of this machine. It looks afresh each time, so a new one needs no restart. */
import { basename, dirname, join, resolve } from 'node:path'
import {
  type InterpreterEntry,
  LANGUAGE_LABELS,
  type RunLanguage,
} from '@larkspan/core/types/interpreters.ts'
import { findProgram, findPrograms, isRunnable } from '@larkspan/system/findProgram.ts'
import { isFile, listNames, textWithin } from '@larkspan/system/lookAround.ts'
import { runProcess } from '@larkspan/system/runProcess.ts'
import { refreshPathFromRegistry } from '@larkspan/system/searchPath.ts'

/** Until Python is installed from Windows' store, a `python` lies here that only says so. */
const STORE_PROGRAM = /[\\/]WindowsApps[\\/]/i

const PROBE = { timeoutMs: 8_000, maxOutputBytes: 65_536 }

/** Of the tools the first that is on the search path counts. A place may begin with a variable and hold one "*". */
const CATALOGUE: Record<RunLanguage, { tools: string[]; places: string[] }> = {
  python: {
    tools: ['python', 'python3', 'py'],
    places: [
      'C:/Python*/python.exe',
      '$LOCALAPPDATA/Programs/Python/Python*/python.exe',
      '$USERPROFILE/anaconda3/python.exe',
      '$USERPROFILE/miniconda3/python.exe',
      '/usr/bin/python3',
      '/usr/local/bin/python3',
    ],
  },
  node: {
    tools: ['node', 'nodejs'],
    places: [
      'C:/Program Files/nodejs/node.exe',
      '$LOCALAPPDATA/Programs/nodejs/node.exe',
      '/usr/bin/node',
      '/usr/local/bin/node',
    ],
  },
  cpp: {
    tools: ['g++', 'gcc', 'clang++', 'clang'],
    places: [
      'C:/msys64/mingw64/bin/g++.exe',
      'C:/mingw64/bin/g++.exe',
      'C:/msys64/mingw64/bin/gcc.exe',
      'C:/mingw64/bin/gcc.exe',
      '/usr/bin/g++',
      '/usr/bin/gcc',
      '/usr/bin/clang++',
      '/usr/bin/clang',
    ],
  },
  rust: {
    tools: ['cargo', 'rustc'],
    places: [
      '$USERPROFILE/.cargo/bin/cargo.exe',
      '$USERPROFILE/.cargo/bin/cargo',
      '/usr/bin/cargo',
      '/usr/local/bin/cargo',
    ],
  },
}

export async function findInterpreterPaths(lang: RunLanguage): Promise<string[]> {
  refreshPathFromRegistry()
  const { tools, places } = CATALOGUE[lang]
  const onPath = (await Promise.all(tools.map(findRealTools))).find(({ length }) => length > 0) ?? []
  const found = [onPath, ...places.map(expandPlace)].flat().filter(isRunnable)
  return withoutDoubles(found.map((path) => ({ path }))).map(({ path }) => path)
}

/** Whether the tool's name alone runs it. */
export async function isOnPath(name: string): Promise<boolean> {
  const path = findProgram(name)
  return path !== undefined && (await isReal(path))
}

/** Elsewhere than on Windows the first only: several folders there are often one. */
async function findRealTools(name: string): Promise<string[]> {
  const paths = [...findPrograms(name)]
  const areReal = await Promise.all(paths.map(isReal))
  return paths.filter((_, index) => areReal[index]).slice(0, process.platform === 'win32' ? undefined : 1)
}

/** Not a mere hint where to get it. */
const isReal = async (path: string): Promise<boolean> =>
  !STORE_PROGRAM.test(path) || (await askVersion(path)) !== ''

export async function detectSystemInterpreters(lang: RunLanguage): Promise<InterpreterEntry[]> {
  return Promise.all((await findInterpreterPaths(lang)).map((path) => probeInterpreter(lang, path, 'auto')))
}

/** Runs the program for its version, which stays empty when it tells none. */
export async function probeInterpreter(
  lang: RunLanguage,
  path: string,
  source: 'auto' | 'manual',
): Promise<InterpreterEntry> {
  const version = await askVersion(path)
  return { path, label: makeLabel(lang, version, path), version, source, venv: false }
}

/** The project's own Python. Its version is read, not asked for: opening a folder must run nothing that lies in it. */
export function detectProjectVenv(projectDir: string): InterpreterEntry | undefined {
  const python = process.platform === 'win32' ? 'Scripts/python.exe' : 'bin/python'
  const folder = ['.venv', 'venv', 'env'].find((name) => isFile(join(projectDir, name, python)))
  if (!folder) return undefined
  const path = join(projectDir, folder, python)
  const version = parseVersion(
    textWithin(projectDir, join(projectDir, folder, 'pyvenv.cfg'))?.match(/^version.*/m)?.[0] ?? '',
  )
  return { path, label: makeLabel('python', version, path), version, source: 'venv', venv: true }
}

async function askVersion(path: string): Promise<string> {
  const run = await runProcess(path, ['--version'], PROBE)
  return run.ok && run.code === 0 ? parseVersion(run.stdout.trim() || run.stderr) : ''
}

export const makeLabel = (lang: RunLanguage, version: string, path: string): string =>
  `${LANGUAGE_LABELS[lang]} ${version || `(${basename(path)})`}`

/** The first of the entries that name one file, whatever its letter case. */
export function withoutDoubles<Entry extends { path: string }>(entries: Entry[]): Entry[] {
  const keys = entries.map(({ path }) => resolve(path).toLowerCase())
  return entries.filter((_, index) => keys.indexOf(keys[index]!) === index)
}

function parseVersion(output: string): string {
  const line = output.split('\n').find((text) => /\d/.test(text)) ?? ''
  return line.match(/(?<!\d)\d+\.\d+(\.\d+)?/)?.[0] ?? line.trim().slice(0, 30)
}

function expandPlace(place: string): string[] {
  const [, variable, rest = ''] = place.match(/^(?:\$(\w+))?(.*)/) ?? []
  const base = variable ? process.env[variable] : ''
  if (base === undefined) return []
  const [before = '', after] = rest.split('*').map((piece, index) => (index === 0 ? base + piece : piece))
  if (after === undefined) return [before]
  return listNames(dirname(before))
    .filter((name) => name.startsWith(basename(before)))
    .map((name) => join(dirname(before), name, after))
}
