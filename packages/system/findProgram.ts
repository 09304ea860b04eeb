/** Finding a program on the search path, as the system itself would. */
import { accessSync, constants, statSync } from 'node:fs'
import { delimiter, isAbsolute, join } from 'node:path'

/** The full path of a program, or nothing when it is not on the search path. */
export function findProgram(name: string, searchPath?: string): string | undefined {
  if (isAbsolute(name)) return isRunnable(name) ? name : undefined
  const [first] = findPrograms(name, searchPath)
  return first
}

/** In each folder of the search path that has it: the name alone runs the first. Looks no further than it is asked. */
export function* findPrograms(name: string, searchPath = process.env.PATH ?? ''): Generator<string> {
  const endings = process.platform === 'win32' ? ['.exe', '.cmd', '.bat', ''] : ['']
  for (const folder of searchPath.split(delimiter).filter(Boolean)) {
    const found = endings.map((ending) => join(folder, name + ending)).find(isRunnable)
    if (found) yield found
  }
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
