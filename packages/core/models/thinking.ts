/** The thinking level of a turn: the one that the user saved, or one that follows the user's words. */
import type { ModelConfig, ProviderEntry, ThinkingLevel } from '../types/provider.ts'

const LEVEL_RANK = new Map<unknown, number>(Object.entries({ fast: 1, light: 2, standard: 3, deep: 4 }))
const STANDARD_RANK = 3

const DEEP_WORDS =
  /深度|深入|复杂|架构|重构|优化|调试|设计|分析|refactor|optimize|debug|architecture|design|analy[sz]e/i
const LOOKUP_OPENING = /^(?:查|看|列出|告诉我|帮我查|which|what is|what's|version|latest|ls )/
const ACTION_WORDS =
  /代码|写|改|修|建|解释|为什么|如何|实现|报错|错误|异常|bug|函数|类|import|运行|执行|编译|测试|配置|连接|生成|添加|删除|\b(?:error|code|write|fix|explain|why|how to|implement|build|run|test|compile|create|make)\b/i
const MAX_LOOKUP_CHARS = 30

/** The configuration under the model's own id, else under the first key like `glm-*` that fits. */
export function modelConfigOf(provider: ProviderEntry | undefined, modelId: string): ModelConfig | undefined {
  const configs = Object.entries(provider?.modelConfig ?? {})
  const exact = configs.find(([key]) => key === modelId)
  const wildcard = configs.find(([key]) => key.endsWith('*') && modelId.startsWith(key.slice(0, -1)))
  return exact?.[1] ?? wildcard?.[1] ?? undefined
}

/** The key under which a level is saved. */
export function thinkingKey(provider: string, model: string): string {
  return `${provider}-${model}`
}

/** The saved level. Older data was saved under the bare model or provider. */
export function resolveThinkingLevel<Fallback extends ThinkingLevel | '' = 'standard'>(
  levels: Record<string, ThinkingLevel | null> | undefined,
  provider: string,
  model: string,
  fallback?: Fallback,
): ThinkingLevel | Fallback {
  const saved = new Map(Object.entries(levels ?? {}))
  return (
    saved.get(thinkingKey(provider, model)) ??
    saved.get(model) ??
    saved.get(provider) ??
    fallback ??
    'standard'
  )
}

/** The user's own choice wins; without one a session's level only ever rises. */
export function nextThinkingLevel(
  prev: ThinkingLevel | undefined,
  manual: ThinkingLevel | '' | undefined,
  suggest: ThinkingLevel,
): ThinkingLevel {
  if (manual) return manual
  const current = prev && LEVEL_RANK.has(prev) ? prev : 'standard'
  return rankOf(suggest) > rankOf(current) ? suggest : current
}

/** "fast" switches reasoning off for some models, so only a short, plain look-up gets it. */
export function suggestThinkingLevel(userMsg = ''): ThinkingLevel {
  const text = userMsg.trim()
  if (DEEP_WORDS.test(text)) return 'deep'
  const isLookup = text.length <= MAX_LOOKUP_CHARS && LOOKUP_OPENING.test(text) && !ACTION_WORDS.test(text)
  return isLookup ? 'fast' : 'standard'
}

const rankOf = (level: ThinkingLevel) => LEVEL_RANK.get(level) ?? STANDARD_RANK
