/** `git_status` and `git_diff`. They run unasked, so no program that the repository's configuration names may start. */
import { type FailedCall, toolError } from '@larkspan/core/agent/toolError.ts'
import { cutWithEllipsis } from '@larkspan/core/text/cutText.ts'
import { truncateToolOutput } from '@larkspan/engine/results/toolOutput.ts'
import { staysWithin } from '@larkspan/system/pathGuard.ts'
import { say } from '../../../base/say.ts'
import type { AgentTool } from '../../../base/tools/AgentTool.ts'
import { schema } from '../../../base/tools/schema.ts'
import type { ToolRun } from '../../../base/tools/ToolRun.ts'
import { readDiff } from '../../../git/readDiff.ts'
import { lookSafely } from '../../../git/repo/lookSafely.ts'
import { makeRunner } from '../../../git/run/makeRunner.ts'
import { repoAt } from '../../../git/run/repoAt.ts'

const MAX_OUTPUT_CHARS = 80_000
const ERROR_CHARS = 300

export const gitTools: AgentTool[] = [
  {
    name: 'git_status',
    description:
      'Show the compact git status of the current project\'s working tree (e.g. "M src/a.py"). Read-only, safe. Outside a repository it says so, with a hint.',
    parameters: schema.object({}),
    run: (_args, run) => look(['status', '--porcelain', '--branch'], run),
  },
  {
    name: 'git_diff',
    description:
      "Show the git diff of the current project's working tree: unstaged changes by default. Untracked files are not in it; git_status names them. Read-only, safe.",
    parameters: schema.object({
      staged: schema.boolean('True shows the staged diff (default: the unstaged one).'),
      stat: schema.boolean('True shows a summary for each file in place of the full diff.'),
    }),
    run(args, run) {
      const flags = ['staged', 'stat'].filter((flag) => args[flag] === true).map((flag) => `--${flag}`)
      return look(['diff', ...flags], run)
    },
  },
]

async function look(
  args: Parameters<typeof lookSafely>[1],
  { scope }: ToolRun,
): Promise<string | FailedCall> {
  const git = await makeRunner()
  if (!git.ok) return toolError(say('gitTool.unavailable', { error: git.error }))
  const { workspacePath, projectPath } = scope
  const cwd = projectPath && staysWithin(workspacePath, projectPath) ? projectPath : workspacePath
  const repo = repoAt(git.runner, cwd)
  // Outside a repository `diff` complains only of its options.
  if ((await repo.read(['rev-parse', '--git-dir'])).notARepo) return say('gitTool.noRepository', { cwd })

  const { ok, code, stdoutBytes, stderr } = await lookSafely(repo, args)
  const output = readDiff(stdoutBytes).join('').trim()
  if (!ok) {
    const reason = cutWithEllipsis(stderr.trim() || output, ERROR_CHARS) || say('gitTool.saidNothing')
    return toolError(say('gitTool.failed', { args: args.join(' '), code: `${code}`, output: reason }))
  }
  return truncateToolOutput(output, MAX_OUTPUT_CHARS, 'git') || say('output.none')
}
