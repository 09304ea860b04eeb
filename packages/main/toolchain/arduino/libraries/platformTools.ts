/** The platform methods of the internal service `arduinoCli`. Their answers are written for a model. */
import { cutTextFromEnd } from '@larkspan/core/text/cutText.ts'
import { say } from '../../../base/say.ts'
import { sendToolProgress } from '../../../base/tools/sendToolProgress.ts'
import { type InternalMethod, textArg } from '../../../base/tools/toolContext.ts'
import { oneCoreAtATime } from '../cli/oneInstallAtATime.ts'
import { withVersion } from '../cli/operands.ts'
import { WORK_SILENCE_MS } from '../cli/patience.ts'
import { runCLIJson, runCli } from '../cli/runCli.ts'
import { announcePlatform } from '../daemon/refreshDaemon.ts'
import { readPlatforms } from './catalogRecords.ts'

const SHOWN_OUTPUT_CHARS = 800

const CHANGES = {
  install: {
    unnamed: 'platform.installWhich',
    changed: 'platform.installed',
    refused: 'platform.notInstalled',
    running: 'ai.progress.installingPlatform',
    ended: 'ai.progress.platformInstalled',
    broken: 'ai.progress.installFailed',
  },
  uninstall: {
    unnamed: 'platform.uninstallWhich',
    changed: 'platform.uninstalled',
    refused: 'platform.notUninstalled',
    running: 'ai.progress.uninstallingPlatform',
    ended: 'ai.progress.platformUninstalled',
    broken: 'ai.progress.uninstallFailed',
  },
} as const

export const platformTools = {
  'core.list': async (_args, { signal }) => {
    const document = await runCLIJson(['core', 'list'], { strict: true, signal })
    const lines = readPlatforms(document).map(({ id, name, installed, latest }, i) => {
      const update = installed && latest && installed !== latest ? ` (latest: v${latest})` : ''
      return `${i + 1}. ${name || 'Unknown'} (${id}) v${installed || '?'}${update}`
    })
    return (
      lines.join('\n') || 'No platforms installed. Install one with install_platform, such as "arduino:avr".'
    )
  },
  'core.install': changePlatform('install'),
  'core.uninstall': changePlatform('uninstall'),
} satisfies Record<string, InternalMethod>

function changePlatform(command: keyof typeof CHANGES): InternalMethod {
  const { unnamed, changed, refused, running, ended, broken } = CHANGES[command]
  const tool = `${command}_platform`
  return async (args, { signal, build }) => {
    const id = textArg(args.platform || args.id).trim()
    if (!id) return `Error: ${say(unnamed)}`
    const commandLine = ['core', command, withVersion(id)]
    sendToolProgress(build, tool, 'running', say(running, { name: id }))
    const run = await oneCoreAtATime(
      () => runCli(commandLine, { silenceMs: WORK_SILENCE_MS, signal }),
      signal,
    )
    if (run.ok && run.code === 0) await announcePlatform(id)
    sendToolProgress(build, tool, 'done', say(run.ok ? ended : broken))
    if (!run.ok) return `Error: ${run.error}`
    if (run.code === 0) return say(changed, { id })
    const tail = cutTextFromEnd(run.stdout + run.stderr, SHOWN_OUTPUT_CHARS)
    return `Error: ${say(refused, { id, code: run.code, tail })}`
  }
}
