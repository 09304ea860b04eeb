/*
 * Holds the chat's commands: a new chat, the focus on its input, and one command for each agent
 * mode. The last are made from AGENT_MODES, so a mode added there gets its command as well.
 */
import { MessageSquarePlus, Sparkles } from 'lucide-react'
import { preferences } from '../../base/state/preferences.ts'
import { AGENT_MODES, MODE_LOOKS, setAgentMode } from '../../features/chat/agentModes.ts'
import { focusAI } from '../../features/chat/columnStore.ts'
import { beginNewChat } from '../../features/chat/sessions.ts'
import type { Command } from './Command.ts'

export const AI_COMMANDS: Command[] = [
  {
    id: 'ai.newChat',
    title: 'ai.chrome.newChat',
    icon: MessageSquarePlus,
    keywords: 'new chat 新对话 会话',
    run: beginNewChat,
  },
  {
    id: 'ai.focus',
    title: 'ai.chrome.focusInput',
    menuTitle: 'menu.toggleAI',
    icon: Sparkles,
    keywords: 'focus composer 输入框',
    menu: 'view/columns',
    keys: 'Mod+Shift+A',
    run: focusAI,
  },
  ...AGENT_MODES.map(
    (mode): Command => ({
      id: `ai.mode.${mode}`,
      // A function, because the mode's label has to be translated before it goes into the
      // sentence.
      title: (t) => t('ai.mode.switchTo', { mode: t(MODE_LOOKS[mode].label) }),
      icon: MODE_LOOKS[mode].icon,
      keywords: (t) => `mode 模式 ${t(MODE_LOOKS[mode].description)}`,
      needsOnePiece: true,
      // Reads the store at each call, so the tick follows a change of mode.
      isActive: () => preferences.getState().agentMode === mode,
      run: () => setAgentMode(mode),
    }),
  ),
]
