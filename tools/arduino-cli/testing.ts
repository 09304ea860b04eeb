/** The stand-in as tests meet it: a program that runs in a home of its own. */
import { join } from 'node:path'
import { runProcess } from '@larkspan/system/runProcess.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'

export const ARDUINO_CLI = join(import.meta.dirname, 'arduino-cli')

/** A fresh home with these files, and `cli`, which runs a command line in it. */
export function freshHome(files: Record<string, string | Uint8Array> = {}) {
  const home = tempFolder(files)
  const env = { PATH: process.env.PATH, HOME: home }
  async function cli(...args: string[]) {
    const run = await runProcess(ARDUINO_CLI, args, { cwd: home, env })
    if (!run.ok) throw new Error(run.error)
    return run
  }
  const json = async (...args: string[]) => JSON.parse((await cli(...args, '--json')).stdout)
  return { home, env, cli, json }
}
