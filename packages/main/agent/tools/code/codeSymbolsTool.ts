/** `code_symbols`: where the index says that a name is defined. It never waits for an index to be built. */
import { toolError } from '@larkspan/core/agent/toolError.ts'
import { errorText } from '@larkspan/core/result.ts'
import { wrapUntrustedFrame } from '@larkspan/engine/context/untrusted.ts'
import { say } from '../../../base/say.ts'
import type { AgentTool } from '../../../base/tools/AgentTool.ts'
import { boundedArg } from '../../../base/tools/boundedArg.ts'
import { schema } from '../../../base/tools/schema.ts'
import { requiredArg } from '../../../base/tools/toolArgs.ts'
import { ensureProjectIndexed, hasProjectIndex, querySymbols } from '../../indexer/indexer.ts'
import { indexedProject } from '../indexedProject.ts'

export const codeSymbolsTool: AgentTool = {
  name: 'code_symbols',
  description:
    'Read-only, safe. Search the code-symbol index for where a function, class, method or variable is defined in the open project (Python, JS/TS, C/C++, Rust and Arduino sources). Returns name, kind and file:line.',
  parameters: schema.object(
    {
      query: schema.string(
        'A part of the name: 1 to 3 characters match as a substring, more by full-text relevance.',
      ),
      limit: schema.integer('The most symbols to return (default 20).'),
    },
    ['query'],
  ),
  async run(args, run) {
    const query = requiredArg('code_symbols', args, 'query', say('codeSymbols.whichName'))
    const project = indexedProject(run) || run.scope.workspacePath
    if (!(await hasProjectIndex(project).catch(logFailure))) {
      // Only one project is followed, and that is the one in the user's window.
      if (run.announceChanges !== false) void ensureProjectIndexed(project)
      return toolError(say('codeSymbols.notReady'))
    }
    const found = await querySymbols(project, query, { limit: Infinity }).catch(logFailure)
    if (!found?.length) return say('codeSymbols.none', { query })

    const hits = found.slice(0, boundedArg(args.limit, 20, 1, Infinity))
    const more = say('output.moreMatches', { total: found.length, shown: hits.length })
    const lines = hits.map(
      ({ name, kind, filePath, line }, index) => `[${index + 1}] ${name} [${kind}] ${filePath}:${line}`,
    )
    const items = hits.map(({ name, kind, filePath, line }) => ({
      label: name,
      detail: `${kind} · ${filePath}:${line}`,
    }))
    const notes = [...(found.length > hits.length ? [more] : []), say('codeSymbols.untrusted')]
    return {
      text: [wrapUntrustedFrame('code-symbols', lines.join('\n')), ...notes].join('\n\n'),
      render: { kind: 'list', title: say('tool.symbolList', { query, count: found.length }), items },
    }
  },
}

function logFailure(error: unknown): undefined {
  console.warn('[code-index] code_symbols:', errorText(error))
}
