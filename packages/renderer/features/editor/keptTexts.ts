/** The core process's copies of what stands unsaved here. They outlast the page and the program. */
import type { UnsavedText } from '@larkspan/core/channels/project.ts'
import { bridge } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { baseName, resolvePath } from './paths.ts'

/** By the files' paths. Nothing stands for a copy that is to be made or removed once more. */
const kept = new Map<string, UnsavedText | undefined>()

const GIT_DRAFT = '.git'

/**
 * Where source control keeps what is being written there. No tab can be of this path, and the copy follows the project when
 * its folder is renamed.
 */
export const gitDraftOf = (folder: string): string => resolvePath(folder, GIT_DRAFT)

/** Of the files of a project that is being opened. Never rejects. */
export const findKeptTexts = async (projectPath: string): Promise<UnsavedText[]> => {
  const found = (await bridge.unsaved.find(projectPath).catch(ignoreFailure)) ?? []
  return found.filter(({ path }) => baseName(path) !== GIT_DRAFT)
}

/** What was found stands in the tabs now: from here on its copies follow them. */
export function noteKept(found: UnsavedText[]): void {
  for (const text of found) kept.set(text.path, text)
}

/** For a project that has left the screen: the copy waits until it is opened again. Never rejects. */
export async function leaveCopy(text: UnsavedText): Promise<void> {
  kept.delete(text.path)
  await bridge.unsaved.keep(text).catch(ignoreFailure)
}

/** From now on there are copies of these texts and of no others. Answers whether it worked; never rejects. */
export async function keepTexts(texts: UnsavedText[]): Promise<boolean> {
  const byPath = new Map(texts.map((text) => [text.path, text]))
  const changed = [...new Set([...kept.keys(), ...byPath.keys()])].filter((path) => {
    const [before, now] = [kept.get(path), byPath.get(path)]
    return !now || before?.content !== now.content || before.savedContent !== now.savedContent
  })
  return (await Promise.all(changed.map((path) => change(path, byPath.get(path))))).every(Boolean)
}

async function change(path: string, text: UnsavedText | undefined): Promise<boolean> {
  kept.set(path, text)
  try {
    await (text ? bridge.unsaved.keep(text) : bridge.unsaved.forget(path))
    if (!kept.get(path)) kept.delete(path)
    return true
  } catch (error) {
    console.warn('[Editor] the copy of an unsaved text is not up to date:', path, error)
    kept.set(path, undefined)
    return false
  }
}
