/** Pull requests through a service's own command-line client, for users who are signed in there. */
import type { HostingProvider, PrForm, PrResult } from '@larkspan/core/git/remote.ts'
import { runProcess } from '@larkspan/system/runProcess.ts'
import { say } from '../../base/say.ts'
import { firstLine } from '../gitOutput.ts'
import { withTempFile } from '../withTempFile.ts'

const TIMEOUT_S = 120
const MAX_OUTPUT_BYTES = 512 * 1024
const CLIENTS = { github: 'gh', gitlab: 'glab', gitee: undefined } as const

type Client = 'gh' | 'glab'

/** The service's client, if it is installed and signed in. */
export async function signedInClient(provider: HostingProvider): Promise<Client | undefined> {
  const client = CLIENTS[provider]
  const run = client && (await runClient(client, ['auth', 'status']))
  return run?.ok && run.code === 0 ? client : undefined
}

export async function createWithClient(cli: Client, cwd: string, form: Required<PrForm>): Promise<PrResult> {
  const failure = (error: string): PrResult => ({ ok: false, error: say('git.pr.cliFailed', { cli, error }) })
  const run = await runCreate(cli, cwd, form)
  if (!run.ok) {
    return failure(
      run.reason === 'timedOut' ? say('git.pr.cliTimeout', { file: cli, sec: TIMEOUT_S }) : run.error,
    )
  }
  if (run.code !== 0)
    return failure(firstLine(run.stderr) ?? say('git.pr.cliExit', { cli, status: run.code }))
  const url = `${run.stdout}\n${run.stderr}`.match(/https?:\/\/\S+/)?.[0]
  return url ? { ok: true, url, via: `cli:${cli}` } : { ok: false, error: say('git.pr.cliNoUrl') }
}

function runCreate(cli: Client, cwd: string, { title, body, base, head, draft }: Required<PrForm>) {
  const create = (...args: string[]) => runClient(cli, draft ? [...args, '--draft'] : args, cwd)
  if (cli === 'gh') {
    return withTempFile('pull-request.md', body, (file) =>
      create('pr', 'create', '--title', title, '--body-file', file, '--base', base, '--head', head),
    )
  }
  // To glab a description of "-" means: open an editor.
  const text = ['--title', title, '--description', body === '-' ? '- ' : body]
  return create('mr', 'create', ...text, '--source-branch', head, '--target-branch', base, '--yes')
}

function runClient(client: Client, args: string[], cwd?: string) {
  return runProcess(client, args, {
    cwd,
    env: { ...process.env, GH_PROMPT_DISABLED: '1', GIT_TERMINAL_PROMPT: '0' },
    timeoutMs: TIMEOUT_S * 1000,
    maxOutputBytes: MAX_OUTPUT_BYTES,
  })
}
