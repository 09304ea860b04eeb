/** Where clangd is: beside the program, where LLVM's installers put it, on the search path, or fetched by ourselves. */
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { findProgram } from '@larkspan/system/findProgram.ts'
import { isFile } from '@larkspan/system/lookAround.ts'
import { refreshPathFromRegistry } from '@larkspan/system/searchPath.ts'
import { resourcesFolder } from '../../base/folders.ts'
import { CLANGD, fetchedClangd } from './ClangdDownload.ts'

const APPLES_PROGRAMS = '/usr/bin'

export function findClangd(): string | undefined {
  const { LOCALAPPDATA } = process.env
  const homes = [join(resourcesFolder, 'clangd')]
  if (process.platform === 'win32') homes.push('C:/Program Files/LLVM')
  if (LOCALAPPDATA)
    homes.push(join(LOCALAPPDATA, 'Programs', 'LLVM'), join(LOCALAPPDATA, 'Programs', 'clangd'))
  const inHomes = homes.map((home) => join(home, 'bin', CLANGD)).find(isFile)
  return inHomes ?? findOnSearchPath() ?? [fetchedClangd()].find(isFile)
}

/** Every Mac has a clangd; where Apple's developer tools are not installed, it is an empty stub. */
function findOnSearchPath(): string | undefined {
  refreshPathFromRegistry()
  const found = findProgram('clangd')
  if (process.platform !== 'darwin' || found !== join(APPLES_PROGRAMS, 'clangd')) return found
  if (spawnSync('xcode-select', ['-p']).status === 0) return found
  const others = (process.env.PATH ?? '').split(':').filter((folder) => folder !== APPLES_PROGRAMS)
  return findProgram('clangd', others.join(':'))
}
