/** What a model's label says about it: its family, and how much guidance it needs. */

export type ModelFamily = 'claude' | 'gemini' | 'deepseek' | 'qwen' | 'gpt' | 'default'

/** A name counts only as a whole word of the label: "minimax" is no small variant. */
const word = (names: string) => new RegExp(`(?:^|[-_./])(?:${names})(?:$|[-_./\\d])`, 'i')
const WEAK_MODEL_RE = word('mini|nano|small|tiny|lite|flash|haiku|air|edge')
const STRONG_MODEL_RE = word('claude|anthropic|gemini|gpt|o[134]')

const FAMILIES: [ModelFamily, RegExp][] = [
  ['claude', /claude|anthropic/i],
  ['gemini', /gemini/i],
  ['deepseek', /deepseek/i],
  ['qwen', /qwen|glm|kimi|minimax|moonshot/i],
  ['gpt', /gpt|o[134]/i],
]

/** Against the mistakes that each family tends to make. */
const MODEL_FAMILY_GUIDANCE: Partial<Record<ModelFamily, string>> = {
  gemini:
    'Build every file path explicitly, relative to the workspace and with forward slashes. Verify by running what you wrote: your own reasoning is never evidence that it is correct.',
  deepseek:
    'You are a reasoning model, so a long thinking phase before you act is expected. Never skip verification because you "reasoned it through": always run what you wrote and cite the real output. Follow the guardrails exactly: no refactoring outside the task, no claim of a success that was not tested, no weakened tests. Between tool calls state your intent in at most 25 words.',
  qwen: 'Your planning is internal, so make it visible through concrete actions and tool calls. Use explicit paths relative to the workspace. Verify by running, not by checking in your head.',
  gpt: 'Never run a destructive git command (push --force, reset --hard, checkout ., restore ., clean -f, branch -D) unless the user explicitly asks for it. Never revert or overwrite changes that the user has not committed. Prefer edits that keep the existing encoding of a file.',
}

export const modelFamily = (label = ''): ModelFamily =>
  FAMILIES.find(([, names]) => names.test(label))?.[0] ?? 'default'

export const isFastModel = (label = ''): boolean => WEAK_MODEL_RE.test(label)

export const isStrongModel = (label = ''): boolean => STRONG_MODEL_RE.test(label) && !isFastModel(label)

export function buildModelFamilyGuidance(label = ''): string {
  const family = modelFamily(label)
  const guidance = MODEL_FAMILY_GUIDANCE[family]
  return guidance ? `\n\n## MODEL-SPECIFIC GUIDANCE\n@[MODEL LAUNCH ${family}]\n${guidance}\n` : ''
}
