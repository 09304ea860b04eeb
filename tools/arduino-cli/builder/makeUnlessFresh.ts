/** Making a file only when the way it is made, or something that went into it, has changed. */
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

interface Stamp {
  recipe: string
  /** Each file that was read, with its time and size then. */
  inputs: Record<string, string>
}

/**
 * Runs `make`, which answers the files it read, unless `target` is still what `recipe` made of them.
 * Either way the answer is those files.
 */
export async function makeUnlessFresh(
  target: string,
  recipe: string[],
  make: () => Promise<string[]>,
): Promise<string[]> {
  const stampFile = `${target}.stamp`
  const earlier = existsSync(target) ? readStamp(stampFile) : undefined
  const isFresh =
    earlier?.recipe === recipe.join('\0') &&
    Object.entries(earlier.inputs).every(([file, state]) => stateOf(file) === state)
  if (isFresh) return Object.keys(earlier.inputs)

  // Without its stamp, a target that a cancel leaves half written is made again.
  rmSync(stampFile, { force: true })
  mkdirSync(dirname(target), { recursive: true })
  const began = Date.now() + 1
  const files = await make()
  const inputs = Object.fromEntries(files.map((file) => [file, stateOf(file)]))
  const wasSavedMeanwhile = files.some(
    (file) => (statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? Infinity) > began,
  )
  if (!wasSavedMeanwhile)
    writeFileSync(stampFile, JSON.stringify({ recipe: recipe.join('\0'), inputs } satisfies Stamp))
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

function readStamp(file: string): Stamp | undefined {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return undefined // missing or cut short: the target is made again
  }
}
