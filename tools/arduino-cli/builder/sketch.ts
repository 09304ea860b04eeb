/**
 * A sketch's files, and the C++ that the build makes of them. Texts are read and written as Latin-1,
 * which carries the bytes of any encoding through unchanged.
 */
import { existsSync, readFileSync } from 'node:fs'
import { basename, join, relative } from 'node:path'
import { findPrototypes } from '@larkspan/core/sketch/sketchPrototypes.ts'
import { filesBelow, filesIn, subfolders } from '../folders.ts'
import { writeIfChanged } from './makeUnlessFresh.ts'

export const CODE_FILE = /\.(c|cpp|S|h|hh|hpp|tpp|ipp)$/

export interface SketchFile {
  path: string
  text: string
}

export interface Sketch {
  folder: string
  mainFile: string
  /** The `.ino` files: the main one, then the others by name. */
  tabs: SketchFile[]
  otherFiles: SketchFile[]
}

/** Runs a text through the preprocessor; nothing when that fails, which the compiler will then explain. */
export type Preprocess = (text: string) => Promise<string | undefined>

export function readSketch(folder: string): Sketch {
  if (!existsSync(folder)) throw new Error(`Can't open sketch: no such file or directory: ${folder}`)
  const files = filesIn(folder)
  const main = ['ino', 'pde'].map((ending) => join(folder, `${basename(folder)}.${ending}`))
  const mainPath = main.find((path) => files.includes(path))
  if (!mainPath) throw new Error(`Can't open sketch: main file missing from sketch: ${main[0]}`)
  const below = subfolders(folder)
    .filter((name) => name !== 'build' && name !== 'node_modules')
    .flatMap((name) => filesBelow(join(folder, name)))
  const read = (path: string) => ({ path, text: readFileSync(path, 'latin1').replace(/^\xef\xbb\xbf/, '') })
  return {
    folder,
    mainFile: basename(mainPath),
    tabs: [mainPath, ...files.filter((path) => /\.(ino|pde)$/.test(path) && path !== mainPath)].map(read),
    otherFiles: [...files, ...below].filter((path) => CODE_FILE.test(path)).map(read),
  }
}

/** Fills `target` with the merged tabs and copies of the other files, all marked so that messages name the originals. */
export async function writeSketchSources(
  sketch: Sketch,
  target: string,
  preprocess: Preprocess,
): Promise<void> {
  const merged = join(target, `${sketch.mainFile}.cpp`)
  const copies = new Map(
    sketch.otherFiles.map((file) => [join(target, relative(sketch.folder, file.path)), file]),
  )
  for (const [path, file] of copies)
    writeIfChanged(path, Buffer.from(lineMark(1, file.path) + file.text, 'latin1'))
  writeIfChanged(merged, Buffer.from(await mergeTabs(sketch.tabs, preprocess), 'latin1'))
}

/** The tabs as one source, with prototypes. */
export async function mergeTabs(tabs: SketchFile[], preprocess: Preprocess): Promise<string> {
  // In this view the tabs go by their numbers, which the preprocessor hands back unchanged, unlike a path.
  const plain = `#include <Arduino.h>\n${tabs.map(({ text }, n) => `#line 1 "${n}"\n${text}\n`).join('')}`
  // Only conditional code needs the preprocessor to tell which functions exist.
  const view = tabsOnly((/^[ \t]*#[ \t]*if/m.test(plain) && (await preprocess(plain))) || plain)
  const prototypes = findPrototypes(view.code)
  const texts = tabs.map(({ text }) => text)
  if (prototypes?.list.length) {
    const markAt = (offset: number) => {
      const { tab, line } = view.placeOf(offset)
      return lineMark(line, tabs[tab]!.path)
    }
    const block = prototypes.list.map(({ text, offset }) => `${markAt(offset)}${text}\n`).join('')
    const { tab, line } = view.placeOf(prototypes.offset)
    const lines = texts[tab]!.split('\n')
    texts[tab] = lines.with(line - 1, block + markAt(prototypes.offset) + lines[line - 1]).join('\n')
  }
  return `#include <Arduino.h>\n${tabs.map(({ path }, n) => `${lineMark(1, path)}${texts[n]}\n`).join('')}`
}

const lineMark = (line: number, path: string) =>
  `#line ${line} ${Buffer.from(JSON.stringify(path)).toString('latin1')}\n`

/** Drops what the headers brought, and remembers for each offset of the rest where it came from. */
function tabsOnly(marked: string) {
  const pieces: { offset: number; tab: number; line: number }[] = []
  let code = ''
  for (const piece of marked.split(/^(?=#(?:line)? \d+ ")/m)) {
    const mark = /^#(?:line)? (\d+) "(\d+)".*\n/.exec(piece)
    if (!mark) continue
    pieces.push({ offset: code.length, tab: Number(mark[2]), line: Number(mark[1]) })
    code += piece.slice(mark[0].length)
  }
  const placeOf = (offset: number) => {
    const piece = pieces.findLast((other) => other.offset <= offset)!
    return { tab: piece.tab, line: piece.line + code.slice(piece.offset, offset).split('\n').length - 1 }
  }
  return { code, placeOf }
}
