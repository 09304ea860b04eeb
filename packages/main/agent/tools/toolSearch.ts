/** Many tools of plugins and MCP servers would crowd the model's window, so they wait behind one that finds them. */
import { shippedPluginText } from '@larkspan/core/plugins/shippedPluginText.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { ToolDef } from '@larkspan/core/types/chat.ts'
import { appLanguage, say } from '../../base/say.ts'
import type { AgentTool } from '../../base/tools/AgentTool.ts'
import { schema } from '../../base/tools/schema.ts'
import { requiredArg } from '../../base/tools/toolArgs.ts'

const TOOL_SEARCH_NAME = 'tool_search'
/**
 * Five such tools are still listed directly; from six on they are hidden behind the search.
 */
const DEFER_MIN_TOOLS = 6
const MAX_HITS = 5
/**
 * Shortens only the text of the answer. The definitions handed over in `addTools` stay whole.
 */
const DESCRIPTION_CHARS = 160

/** Splits a turn's full list into what the model sees and what `tool_search` may find. */
export function deferTools(
  allToolDefs: ToolDef[],
  providerType: string,
): { toolDefs: ToolDef[]; deferredToolDefs: ToolDef[] } {
  const deferredToolDefs = allToolDefs.filter(({ name }) => isDeferrableToolName(name))
  // The deferrable tools are returned even when they all stay visible; `toolDefs` is then simply
  // the full list.
  if (!shouldDeferTools(providerType, deferredToolDefs.length))
    return { toolDefs: allToolDefs, deferredToolDefs }
  const visible = allToolDefs.filter(({ name }) => !isDeferrableToolName(name))
  // The definition is built for each list, because its description tells the model how many tools
  // are hidden.
  return { toolDefs: [...visible, buildToolSearchDef(deferredToolDefs.length)], deferredToolDefs }
}

export const toolSearchTool: AgentTool = {
  ...buildToolSearchDef(0),
  name: TOOL_SEARCH_NAME,
  // Never offered by itself: deferTools adds it, with the real count in place of the 0 above, when
  // there is something to find.
  isOffered: () => false,
  run(args, { deferredToolDefs = [] }) {
    const query = requiredArg(TOOL_SEARCH_NAME, args, 'query', say('toolSearch.whichWords'))
    const found = searchDeferredTools(deferredToolDefs, query)
    const hits = found.slice(0, MAX_HITS)
    if (hits.length === 0) return say('toolSearch.none', { count: deferredToolDefs.length })
    const lines = hits.map(({ name, description }) => {
      // Only the first line can be replaced by a shipped text in the user's language; the lines
      // after it are kept, and the whole is then cut.
      const [firstLine, ...more] = description.split('\n')
      const title = shippedPluginText(description, appLanguage()) ?? firstLine
      const text = cutText([title, ...more].join('\n'), DESCRIPTION_CHARS)
      return say('common.labelled', { label: `- ${name}`, text })
    })
    if (found.length > hits.length)
      lines.push(say('output.moreMatches', { total: found.length, shown: hits.length }))
    // Only the hits that are shown become callable. With eight matches, the last three are merely
    // counted, and the model has to search more narrowly to get them.
    return { text: [say('toolSearch.found', { count: hits.length }), ...lines].join('\n'), addTools: hits }
  },
}

/**
 * The prefix alone decides, so a built-in tool whose name began this way would be hidden too.
 */
const isDeferrableToolName = (name: string) => /^(?:mcp__|plugin_)/.test(name)

/** Local models seldom think of searching for a tool. */
function shouldDeferTools(providerType: string, count: number): boolean {
  return providerType.toLowerCase() !== 'ollama' && count >= DEFER_MIN_TOOLS
}

function buildToolSearchDef(count: number): ToolDef {
  return {
    name: TOOL_SEARCH_NAME,
    description: `Search the ${count} additional tools of MCP servers and plugins that are not listed directly. Use it when the task needs a capability that is missing from your tool list (databases, issue trackers, design tools, device or serial helpers, company documents). The tools that match become callable at once. Query with short English keywords such as "database", "github" or "serial"; Chinese keywords work too.`,
    parameters: schema.object(
      { query: schema.string('Keywords for the capability that you need, e.g. "database query".') },
      ['query'],
    ),
  }
}

/** The best first: a word in a tool's name counts three times as much as one in its description. */
function searchDeferredTools(defs: ToolDef[], query: string): ToolDef[] {
  // The set keeps a repeated word from counting twice.
  const words = [...new Set(query.toLowerCase().split(/\s+/))]
  const countIn = (text: string) => words.filter((word) => text.toLowerCase().includes(word)).length
  // A word in the name scores 2 + 1 = 3, and one found only in the description 1. For "database
  // query", a tool named mcp__x__query that is described as "Reads a database" gets 2 + 2 = 4.
  // Words match as parts of longer ones, tools without a match are dropped, and ties keep their
  // order because the sort is stable.
  return defs
    .map((def) => ({ def, score: 2 * countIn(def.name) + countIn(`${def.name} ${def.description}`) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ def }) => def)
}
