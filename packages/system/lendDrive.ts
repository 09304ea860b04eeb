/**
 * `cmd` cannot start in a folder on the network: it would run the command in Windows' own folder. So the share gets a
 * drive letter for as long as the command runs.
 */
import { spawn } from 'node:child_process'
import { win32 } from 'node:path'
import { createInterface } from 'node:readline'
import { buffer } from 'node:stream/consumers'
import { decodeOutput } from './decodeOutput.ts'

export interface LentDrive {
  /** The folder as it is reached through the letter. */
  folder: string
  /** Names the share again wherever a text has its letter, which leads nowhere later. */
  withoutLetter(text: string): string
  giveBack(): void
}

/** Rejects when the share cannot be reached. */
export async function lendDrive(folder: string): Promise<LentDrive> {
  const path = win32.resolve(folder)
  const share = win32.parse(path).root.slice(0, -1)
  // Another `cmd` holds the letter until its input ends, as it does when this program is killed, too.
  const holder = spawn(`pushd "${share}" && cd && set /p _=& popd`, {
    shell: true,
    windowsHide: true,
    cwd: process.env.SystemRoot,
  })
  for (const part of [holder, holder.stdin]) part.on('error', () => {}) // its output ends, which tells the same
  const { value } = await createInterface(holder.stdout)[Symbol.asyncIterator]().next()
  // Wine's "pushd" gives none, and the command would run in Windows' own folder after all.
  const letter = /^[a-z]:/i.exec(value ?? '')?.[0]
  if (!letter) {
    holder.stdin.end()
    throw new Error(decodeOutput(await buffer(holder.stderr)).trim() || share)
  }
  const letterInText = new RegExp(`(?<!\\w)${letter}(?=[\\\\/])`, 'gi')
  return {
    folder: win32.join(letter, path.slice(share.length)),
    withoutLetter: (text) => text.replace(letterInText, () => share),
    giveBack: () => void holder.stdin.end(),
  }
}
