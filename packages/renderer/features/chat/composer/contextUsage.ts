/** How full the model's context would be if the chat were sent now. */
import { joinStops } from '@larkspan/core/async/joinStops.ts'
import type { ContextUsage } from '@larkspan/core/types/conversation.ts'
import { useCallback, useEffect, useRef, useState } from 'react'
import { bridge } from '../../../base/bridge.ts'
import { clamp } from '../../../base/kit/clamp.ts'
import { ignoreFailure } from '../../../base/kit/ignoreFailure.ts'
import { preferences } from '../../../base/state/preferences.ts'
import { deviceSelectionStore } from '../../device/deviceSelectionStore.ts'
import { editorStore } from '../../editor/editorStore.ts'
import { activeModel } from '../../modelAccess/models.ts'
import { aiStore } from '../aiStore.ts'
import { chatToProviderMessages } from '../turn/chatToProviderMessages.ts'
import { workContext } from '../turn/workContext.ts'

const QUIET_MS = 800

const NO_USAGE: ContextUsage = {
  total: 0,
  max: 0,
  remaining: 0,
  categories: { systemPrompt: 0, tools: 0, conversation: 0, mcp: 0, skills: 0 },
}

export const contextUsagePercent = (used: number, limit: number): number =>
  limit > 0 && Number.isFinite(used) ? clamp((used / limit) * 100, 0, 100) : 0

export function contextUsageLevel(percent: number): 'error' | 'warning' | 'accent' {
  if (percent > 85) return 'error'
  return percent >= 60 ? 'warning' : 'accent'
}

/**
 * Asks anew whenever what a turn would send has changed and then stayed as it is for a moment. A growing reply never
 * does, so `refresh` asks at once.
 */
export function useContextUsage(): [usage: ContextUsage, refresh: () => void] {
  const [usage, setUsage] = useState(NO_USAGE)
  const newestRequest = useRef(0)
  const refresh = useCallback(async () => {
    const mine = ++newestRequest.current
    const answer = await askUsage().catch(ignoreFailure)
    if (answer && mine === newestRequest.current) setUsage(answer)
  }, [])
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    function askSoon() {
      clearTimeout(timer)
      timer = setTimeout(refresh, QUIET_MS)
    }
    askSoon()
    return joinStops(
      aiStore.subscribe((now, before) => now.chatMessages !== before.chatMessages && askSoon()),
      editorStore.subscribe(
        (now, before) =>
          (now.activeFileId !== before.activeFileId || now.project?.path !== before.project?.path) &&
          askSoon(),
      ),
      preferences.subscribe(askSoon),
      deviceSelectionStore.subscribe(askSoon),
      () => clearTimeout(timer),
    )
  }, [refresh])
  return [usage, refresh]
}

function askUsage(): Promise<ContextUsage> {
  const { project, fqbn, port, activeFile } = workContext()
  return bridge.ai.contextUsage({
    projectPath: project?.path ?? '',
    fqbn,
    port,
    activeFile,
    messages: chatToProviderMessages(aiStore.getState().chatMessages),
    modelLabel: activeModel()?.model,
    agentMode: preferences.getState().agentMode,
  })
}
