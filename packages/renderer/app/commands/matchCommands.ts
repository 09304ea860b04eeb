/** What the palette lists for a query. */
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import type { Translate } from '../../base/i18n/text.ts'
import { type Command, titleOf } from './Command.ts'

export interface PaletteEntry {
  command: Command
  title: string
  category: string
}

/** The score of a command that has the query's letters in their order, but not in one piece. */
const SCATTERED = 1

/** The best first; equally good ones keep their order. */
export function matchCommands(commands: readonly Command[], query: string, t: Translate): PaletteEntry[] {
  const wanted = query.trim().toLowerCase()
  return commands
    .map((command) => {
      const { id, keywords = '' } = command
      const title = titleOf(command, t)
      const category = t(`palette.category.${id.split('.')[0]}` as AppTextKey)
      const text = `${title} ${category} ${typeof keywords === 'string' ? keywords : keywords(t)}`
      return {
        command,
        title,
        category,
        score: paletteMatchScore(wanted, title.toLowerCase(), text.toLowerCase()),
      }
    })
    .filter(({ command, score }) => score > (command.needsOnePiece ? SCATTERED : 0))
    .sort((a, b) => b.score - a.score)
}

function paletteMatchScore(query: string, title: string, text: string): number {
  if (title.startsWith(query)) return 4
  if (text.includes(query)) return 3
  let from = 0
  for (const letter of query) {
    from = text.indexOf(letter, from) + 1
    if (from === 0) return 0
  }
  return SCATTERED
}
