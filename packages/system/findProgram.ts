/** Finding a program on the search path, as the system itself would. */
import { accessSync, constants, statSync } from 'node:fs'
import { delimiter, isAbsolute, join } from 'node:path'

/** The full path of a program, or nothing when it is not on the search path. */
export function findProgram(name: string, searchPath = process.env.PATH ?? ''): string | undefined {
  if (isAbsolute(name)) return isRunnable(name) ? name : undefined
  const endings = process.platform === 'win32' ? ['.exe', '.cmd', '.bat', ''] : ['']
  for (const folder of searchPath.split(delimiter)) {
    if (!folder) continue
    for (const ending of endings) {
      const candidate = join(folder, name + ending)
      if (isRunnable(candidate)) return candidate
    }
  }
  return undefined
}

export function isRunnable(path: string): boolean {
  try {
    if (!mayBeFile(path)) return false
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

function mayBeFile(path: string): boolean {
  try {
    return statSync(path, { throwIfNoEntry: false })?.isFile() ?? false
  } catch (error) {
    // A program from Windows' store can be run, but not examined.
    return (error as NodeJS.ErrnoException).code === 'EACCES'
  }
}
