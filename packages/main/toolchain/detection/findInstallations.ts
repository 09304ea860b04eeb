/** Looks for installations of a toolchain in the places that a plugin's `detection` block names. It never searches deeply. */
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { dotGet } from '@larkspan/core/json/nestedRecords.ts'
import type { ToolchainDetection } from '@larkspan/core/types/plugin.ts'
import type { ToolchainCandidate } from '@larkspan/core/types/plugin-runtime.ts'
import { isFile, isFolder, jsonOf, listNames } from '@larkspan/system/lookAround.ts'
import { expandEnv } from '@larkspan/system/searchPath.ts'
import { unpackedDependency } from '../plugins/placeholders.ts'

const DEFAULT_PYTHON_EXE = process.platform === 'win32' ? 'Scripts/python.exe' : 'bin/python'

/** The usable ones, each once: the user's own choice, then variables, installer records, usual places, a portable copy. */
export function findInstallations(
  detection: ToolchainDetection,
  manualPath: string | undefined,
  pluginId: string,
): ToolchainCandidate[] {
  const found: ToolchainCandidate[] = []
  const add = (candidates: ToolchainCandidate[]) => {
    for (const candidate of candidates) {
      if (isInstallation(candidate.path, detection) && !found.some(({ path }) => path === candidate.path))
        found.push(candidate)
    }
  }
  if (manualPath) add([complete({ path: manualPath, source: 'manual' }, detection)])
  add(fromVariables(detection))
  add((detection.installerJson?.paths ?? []).flatMap((file) => fromInstallerRecord(file, detection)))
  add(fromUsualPlaces(detection, found.find(({ toolsPath }) => toolsPath)?.toolsPath))
  const portable = unpackedDependency(detection.portable?.depName ?? '', pluginId)
  if (portable) add([{ path: portable, source: 'common-path' }])
  return found.filter(({ pythonEnvPath }) => !pythonEnvPath || existsSync(pythonIn(pythonEnvPath, detection)))
}

export function isInstallation(folder: string, { validateFile }: ToolchainDetection): boolean {
  return isFolder(folder) && (!validateFile || existsSync(join(folder, validateFile)))
}

function fromVariables(detection: ToolchainDetection): ToolchainCandidate[] {
  const { IDF_TOOLS_PATH: toolsPath, IDF_PYTHON_ENV_PATH: pythonEnvPath } = process.env
  return (detection.envVars ?? []).flatMap((name) => {
    const path = process.env[name]
    return path ? complete({ path, toolsPath, pythonEnvPath, source: 'env' }, detection) : []
  })
}

function fromInstallerRecord(file: string, detection: ToolchainDetection): ToolchainCandidate[] {
  const {
    entriesKey = 'idfInstalled',
    selectedKey,
    pathField = 'path',
    toolsPathField,
    pythonField,
  } = detection.installerJson ?? {}
  const record = jsonOf(expandHome(file))
  const installations = dotGet(record, entriesKey)
  if (!isRecord(installations)) return []
  const selected = dotGet(record, selectedKey)
  const toolsPath = textAt(record, toolsPathField)
  return Object.entries(installations)
    .sort(([a], [b]) => Number(b === selected) - Number(a === selected))
    .flatMap(([, installation]) => {
      const path = textAt(installation, pathField)
      if (!path) return []
      // The record names either the interpreter or the environment that holds it.
      const named = textAt(installation, pythonField)
      const python =
        named && isFile(named)
          ? { pythonExe: named, pythonEnvPath: dirname(dirname(named)) }
          : { pythonEnvPath: named }
      return complete(
        { path, toolsPath, ...python, version: textAt(installation, 'version'), source: 'installer' },
        detection,
      )
    })
}

function fromUsualPlaces(
  detection: ToolchainDetection,
  toolsPath = process.env.IDF_TOOLS_PATH ?? '',
): ToolchainCandidate[] {
  return (detection.pathGlobs ?? [])
    .map((glob) => expandHome(glob.replaceAll('<toolsPath>', () => toolsPath).replaceAll('<idfPath>', '')))
    .flatMap((glob) => (glob.includes('*') ? globDirs(dirname(glob), basename(glob)) : glob))
    .map((path) => complete({ path, source: 'common-path' }, detection))
}

/** Derives what the candidate's source did not tell. */
function complete(known: ToolchainCandidate, detection: ToolchainDetection): ToolchainCandidate {
  const toolsPath = known.toolsPath || deriveToolsPath(known.path, detection)
  const pythonEnvPath = known.pythonEnvPath || derivePythonEnv(toolsPath, detection)
  const pythonExe = known.pythonExe ?? (pythonEnvPath && pythonIn(pythonEnvPath, detection))
  return { ...known, toolsPath, pythonEnvPath, pythonExe }
}

function deriveToolsPath(path: string, { derive }: ToolchainDetection): string | undefined {
  const rule = derive?.toolsPath
  if (!rule) return undefined
  return [rule.startsWith('parent(') ? dirname(dirname(path)) : expandHome(rule)].find(isFolder)
}

function derivePythonEnv(toolsPath: string | undefined, { derive }: ToolchainDetection): string | undefined {
  if (!toolsPath || !derive?.pythonEnv) return undefined
  const [, folder = '', pattern] = /^glob\((?:([^/]*)\/)?(.+)\)$/.exec(derive.pythonEnv) ?? []
  return (pattern ? globDirs(join(toolsPath, folder), pattern) : [expandHome(derive.pythonEnv)]).find(
    isFolder,
  )
}

function pythonIn(environment: string, detection: ToolchainDetection): string {
  return join(environment, detection.pythonExe || DEFAULT_PYTHON_EXE)
}

function globDirs(folder: string, pattern: string): string[] {
  const fits = new RegExp(`^${pattern.split('*').map(RegExp.escape).join('.*')}$`)
  const names = pattern.includes('*') ? listNames(folder).filter((name) => fits.test(name)) : [pattern]
  return names.map((name) => join(folder, name)).filter(isFolder)
}

function expandHome(text: string): string {
  return expandEnv(text.replace(/^~(?=$|[\\/])|\$(?:USERPROFILE|HOME)\b/gi, () => homedir()))
}

function textAt(record: unknown, path: string | undefined): string | undefined {
  const value = dotGet(record, path)
  return typeof value === 'string' ? value : undefined
}
