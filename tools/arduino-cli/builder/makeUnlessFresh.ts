/** Making a file only when the way it is made, or something that went into it, has changed. */
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

interface Stamp {
  recipe: string
  /** The files that were read. */
  files: string[]
}

/**
 * Runs `make`, which answers the files it read, unless `target` was made by the same `recipe` and is newer than they
 * are. Either way the answer is those files.
 */
export async function makeUnlessFresh(
  target: string,
  recipe: string[],
  make: () => Promise<string[]>,
): Promise<string[]> {
  const stampFile = `${target}.stamp`
  const madeAt = timeOf(target)
  const earlier = existsSync(target) ? readStamp(stampFile) : undefined
  const isFresh =
    earlier?.recipe === recipe.join('\0') && earlier.files?.every((file) => timeOf(file) <= madeAt)
  if (isFresh) return earlier.files

  // Without its stamp, a target that a cancel leaves half written is made again.
  rmSync(stampFile, { force: true })
  mkdirSync(dirname(target), { recursive: true })
  const began = Date.now() + 1
  const files = await make()
  const wasSavedMeanwhile = files.some((file) => timeOf(file) > began)
  if (!wasSavedMeanwhile)
    writeFileSync(stampFile, JSON.stringify({ recipe: recipe.join('\0'), files } satisfies Stamp))
  return files
}

/** Leaves a file, and so its time, alone when it already has this content. */
export function writeIfChanged(file: string, content: Buffer): void {
  if (existsSync(file) && readFileSync(file).equals(content)) return
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content)
}

/** The files that the compiler lists, in Make's form, beside an output of its own. */
export function readDependencies(output: string): string[] {
  const rule = readFileSync(output.replace(/\.\w+$/, '.d'), 'utf8').replaceAll('\\\n', ' ')
  const words = rule.slice(rule.indexOf('.o: ') + 4).match(/(?:\\ |[^ \n])+/g) ?? []
  return words.map((word) => word.replace(/\\([ #])|\$(\$)/g, '$1$2'))
}

export function stateOf(file: string): string {
  const stat = statSync(file, { throwIfNoEntry: false })
  return stat ? `${stat.mtimeMs} ${stat.size}` : 'missing'
}

const timeOf = (file: string) => statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? Infinity

function readStamp(file: string): Stamp | undefined {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return undefined // missing or cut short: the target is made again
  }
}
