/** Changes to the setting `mcpServers`. Each starts from the list that the one before it has left. */
import { oneAtATime } from '@larkspan/core/async/oneAtATime.ts'
import { fieldsOf, firstText, listOf } from '@larkspan/core/json/jsonFields.ts'
import type { Result } from '@larkspan/core/result.ts'
import type { MCPServerConfig } from '@larkspan/core/types/mcp.ts'
import { t } from '../../base/i18n/text.ts'
import { preferences, setPreference } from '../../base/state/preferences.ts'

export type NewServer = Pick<MCPServerConfig, 'name' | 'type' | 'command' | 'url' | 'autoApprove'> & {
  args?: string[]
}
export type ServerSummary = ReturnType<typeof summarize>

const inTurn = oneAtATime()
const storedServers = () => preferences.getState().mcpServers

/** An entry as the page shows it, however incomplete: one that cannot be used must still be removable. */
export function summarize(stored: unknown) {
  const { id, name, type, command, args, url, enabled, autoApprove } = fieldsOf(stored)
  const isRemote = type === 'http' || type === 'sse'
  return {
    id: firstText(id, name, command),
    name: firstText(name, command),
    type: isRemote ? type : 'stdio',
    target: isRemote ? firstText(url) : joinArguments([command ?? [], ...listOf(args)].flat()),
    enabled: enabled !== false,
    autoApprove: autoApprove === true,
  }
}

/** The words of a command line. What stands in double quotes stays together, and JSON is kept as it is. */
export function splitArguments(line: string): string[] {
  const words: string[] = []
  for (let rest = line.trimStart(); rest; ) {
    const json = jsonAtStartOf(rest)
    const [more] = /^(?:"[^"]*"|\S)*/.exec(rest.slice(json.length))!
    words.push(json + more.replace(/"([^"]*)"/g, '$1'))
    rest = rest.slice(json.length + more.length).trimStart()
  }
  return words
}

/** From the bracket with which the text begins to the one that closes it; empty when there is none. */
function jsonAtStartOf(text: string): string {
  if (!/^[{[]/.test(text)) return ''
  let depth = 0
  for (const { 0: token, index } of text.matchAll(/"(?:\\.|[^"\\])*"|[^"]/gs)) {
    if ('{['.includes(token)) depth++
    if ('}]'.includes(token)) depth--
    if (depth === 0) return text.slice(0, index + 1)
  }
  return ''
}

/** The command line that `splitArguments` takes apart into these words. */
const joinArguments = (words: unknown[]): string =>
  words.map((word) => (splitArguments(String(word)).length === 1 ? word : `"${word}"`)).join(' ')

export function addServer(server: NewServer): Promise<Result> {
  return inTurn(async () => {
    const { name } = server
    if (storedServers().some((stored) => summarize(stored).name === name)) {
      return { ok: false, error: t('mcp.form.duplicate', { name }) }
    }
    const id = `mcp_${Date.now().toString(36)}${Math.random().toString(36).slice(2, 6)}`
    return setPreference('mcpServers', [...storedServers(), { id, ...server, enabled: true }])
  })
}

export const removeServer = (id: string): Promise<Result> => replaceServer(id, () => [])

export const toggleServer = (id: string): Promise<Result> =>
  replaceServer(id, (stored) => [{ ...fieldsOf(stored), enabled: !summarize(stored).enabled }])

function replaceServer(id: string, replacement: (stored: unknown) => unknown[]): Promise<Result> {
  const replace = (stored: unknown) => (summarize(stored).id === id ? replacement(stored) : [stored])
  return inTurn(() => setPreference('mcpServers', storedServers().flatMap(replace)))
}
