import { statOf } from '@larkspan/system/lookAround.ts'
import { makePathHelpers } from '@larkspan/system/makePathHelpers.ts'

/** The chat tells of the files as they were then: written anew from that, they would lose what has been done since. */
export function tellOfChangedFiles(
  seenFiles: Record<string, number>,
  workspacePath: string,
  toldOf: string[],
): string {
  const { resolvePath } = makePathHelpers(workspacePath)
  const changed = Object.entries(seenFiles).filter(([path, seenAt]) => {
    try {
      const file = resolvePath(path)
      return !toldOf.includes(file) && (statOf(file)?.mtimeMs ?? 0) > seenAt
    } catch {
      return false // it lies in another workspace
    }
  })
  if (changed.length === 0) return ''
  const paths = changed.map(([path]) => path).join(', ')
  return `\n\n## CHANGED SINCE YOU LAST READ OR WROTE THEM\n${paths}\nThe user has edited these files, or a program has. Call read_file before you change one or speak of it, and keep what is new in it.`
}
