/** Where clangd is: beside the program, where LLVM's installers put it, or on the search path. */
import { join } from 'node:path'
import { findProgram } from '@larkspan/system/findProgram.ts'
import { isFile } from '@larkspan/system/lookAround.ts'
import { resourcesFolder } from '../../base/folders.ts'

export function findClangd(): string | undefined {
  const { LOCALAPPDATA } = process.env
  const homes = [join(resourcesFolder, 'clangd')]
  if (process.platform === 'win32') homes.push('C:/Program Files/LLVM')
  if (LOCALAPPDATA)
    homes.push(join(LOCALAPPDATA, 'Programs', 'LLVM'), join(LOCALAPPDATA, 'Programs', 'clangd'))
  const executable = process.platform === 'win32' ? 'clangd.exe' : 'clangd'
  return homes.map((home) => join(home, 'bin', executable)).find(isFile) ?? findProgram('clangd')
}
