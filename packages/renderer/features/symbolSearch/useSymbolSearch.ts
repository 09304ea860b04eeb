import { asFailure } from '@larkspan/core/result.ts'
import type { SymbolHit } from '@larkspan/core/types/indexer.ts'
import { useEffect, useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'

const TYPING_PAUSE_MS = 250
const MAX_HITS = 300

export interface SymbolSearch {
  symbols: SymbolHit[]
  isLoading?: true
  /** Why there are none, when it is not that nothing matches. */
  notice?: string
}

/** Asks once for each pause in typing. The answer to an older query is never shown. */
export function useSymbolSearch(projectPath: string | undefined, query: string): SymbolSearch {
  const [answer, setAnswer] = useState<SymbolSearch & { projectPath: string; query: string }>()

  useEffect(() => {
    if (!projectPath || !query) return
    let isWanted = true
    const timer = setTimeout(async () => {
      const found = await search(projectPath, query)
      if (isWanted) setAnswer({ ...found, projectPath, query })
    }, TYPING_PAUSE_MS)
    return () => {
      isWanted = false
      clearTimeout(timer)
    }
  }, [projectPath, query])

  if (!query) return { symbols: [] }
  if (!projectPath) return { symbols: [], notice: t('ai.symbolSearch.noProject') }
  return answer?.query === query && answer.projectPath === projectPath
    ? answer
    : { symbols: [], isLoading: true }
}

async function search(projectPath: string, query: string): Promise<SymbolSearch> {
  const answer = await bridge.ai.querySymbols(projectPath, query, MAX_HITS).catch(asFailure)
  if (!answer.ok) return { symbols: [], notice: answer.error || t('ai.symbolSearch.failed') }
  return { symbols: answer.symbols, notice: answer.indexing ? t('ai.symbolSearch.indexing') : undefined }
}
