/** The hosts of the registries that the user's own npm and pip are set up for, as these tools tell them. */
import { homedir } from 'node:os'
import { isDeepStrictEqual } from 'node:util'
import { findProgram } from '@larkspan/system/findProgram.ts'
import { runProcess } from '@larkspan/system/runProcess.ts'
import { announceScheduleChange } from './changes.ts'

/** The files of pip's own index lie on another host than their list. */
const ASK_PIP_FOR_FILES = `from pip._internal.models.index import PyPI; print(f'https://{PyPI.file_storage_domain}')`
const LIMIT_MS = 15_000
const KEPT_MS = 10 * 60_000

let hosts: string[] = []
let lookup: { startedAt: number; done: Promise<void> } | undefined

/** Those known so far: none before `learnRegistries` has ended. */
export const packageRegistries = (): string[] => hosts

/** Asks the tools, unless they have just been asked. Never fails: one that is not installed has no registry. */
export function learnRegistries(): Promise<void> {
  if (!lookup || Date.now() - lookup.startedAt > KEPT_MS) lookup = { startedAt: Date.now(), done: ask() }
  return lookup.done
}

async function ask(): Promise<void> {
  const answers = await Promise.all([
    answerOf(['npm'], ['config', 'get', 'registry']),
    // Its help names the index in use, also where nobody has set one.
    answerOf(['pip3', 'pip'], ['install', '--help']).then(
      (help) => /--index-url.*?\(default (.*?)\)/s.exec(help)?.[1],
    ),
    answerOf(['pip3', 'pip'], ['config', 'list']).then((list) => /extra-index-url='(.*)'/.exec(list)?.[1]),
    answerOf(['python3', 'python'], ['-I', '-c', ASK_PIP_FOR_FILES]),
  ])
  const urls = answers.flatMap((answer = '') => answer.trim().split(/\s+/))
  const found = [...new Set(urls.flatMap((url) => URL.parse(url)?.hostname || []))]
  if (isDeepStrictEqual(found, hosts)) return
  hosts = found
  announceScheduleChange()
}

async function answerOf(names: string[], args: string[]): Promise<string> {
  const program = names.map((name) => findProgram(name)).find(Boolean)
  if (!program) return ''
  // At home, since a project's own settings could name any host; and so wide that no address is broken.
  const env = { ...process.env, COLUMNS: '1000' }
  const run = await runProcess(program, args, { cwd: homedir(), env, timeoutMs: LIMIT_MS })
  return run.ok && run.code === 0 ? run.stdout : ''
}
