/** The token limits of the known models. Only published numbers stand here; callers choose their own fallback. */

export interface ModelSpec {
  contextWindow: number
  /** The most that one request may send, where that is less than the window. */
  maxInput?: number
  maxOutput?: number
}

export const MODEL_SPECS: Readonly<Record<string, ModelSpec>> = {
  'gpt-4.1': { contextWindow: 1_047_576, maxOutput: 32_768 },
  'gpt-4.1-mini': { contextWindow: 1_047_576, maxOutput: 32_768 },
  'gpt-4o': { contextWindow: 128_000, maxOutput: 16_384 },
  'gpt-5.6-terra': { contextWindow: 1_050_000, maxInput: 922_000, maxOutput: 128_000 },
  'gpt-5.6-luna': { contextWindow: 1_050_000, maxInput: 922_000, maxOutput: 128_000 },
  'claude-sonnet-5': { contextWindow: 1_000_000, maxOutput: 128_000 },
  'claude-opus-5': { contextWindow: 1_000_000, maxOutput: 128_000 },
  'claude-haiku-4-5-20251001': { contextWindow: 200_000, maxOutput: 65_536 },
  'claude-haiku-4-5': { contextWindow: 200_000, maxOutput: 65_536 },
  'deepseek-v4-pro': { contextWindow: 1_000_000, maxOutput: 393_216 },
  'deepseek-v4-flash': { contextWindow: 1_000_000, maxOutput: 393_216 },
  'deepseek-flash': { contextWindow: 1_000_000, maxOutput: 393_216 },
  'qwen3.7-max': { contextWindow: 1_000_000, maxInput: 991_808, maxOutput: 131_072 },
  'qwen3.7-plus': { contextWindow: 1_000_000, maxInput: 991_808, maxOutput: 131_072 },
  'qwen3.6-flash': { contextWindow: 1_000_000, maxInput: 991_808, maxOutput: 65_536 },
  'qwen3.8-max-preview': { contextWindow: 1_000_000, maxInput: 991_808 },
  'kimi-k3': { contextWindow: 1_048_576, maxOutput: 131_072 },
  'kimi-k2.7-code': { contextWindow: 262_144, maxOutput: 32_768 },
  'kimi-k2.7-code-highspeed': { contextWindow: 262_144, maxOutput: 32_768 },
  'kimi-k2.6': { contextWindow: 262_144 },
  'glm-5.3': { contextWindow: 1_000_000, maxOutput: 131_072 },
  'glm-5.2': { contextWindow: 1_000_000, maxOutput: 131_072 },
  'glm-5.1': { contextWindow: 200_000, maxOutput: 131_072 },
  'glm-5': { contextWindow: 200_000, maxOutput: 131_072 },
  'doubao-seed-2.0-lite': { contextWindow: 262_144, maxInput: 224_000, maxOutput: 131_072 },
  'doubao-seed-2.0-mini': { contextWindow: 262_144, maxInput: 224_000, maxOutput: 131_072 },
  'mimo-v2.6-flash': { contextWindow: 1_000_000, maxOutput: 131_072 },
  'mimo-v2.6-pro': { contextWindow: 1_000_000, maxOutput: 131_072 },
  'MiniMax-M3.1-Flash': { contextWindow: 1_000_000, maxInput: 868_928, maxOutput: 131_072 },
  'MiniMax-M3': { contextWindow: 1_000_000, maxInput: 868_928, maxOutput: 131_072 },
  'MiniMax-M2.7': { contextWindow: 204_800, maxInput: 139_264, maxOutput: 65_536 },
  'MiniMax-M2.5': { contextWindow: 204_800, maxInput: 139_264, maxOutput: 65_536 },
}

/** Dated and suffixed variants have the limits of their family. */
const PREFIX_RULES: [beginning: RegExp, family: string][] = [
  [/^qwen3\.8-max/i, 'qwen3.7-max'],
  [/^claude-(?:opus|sonnet)-5/i, 'claude-opus-5'],
  [/^claude-haiku-4-5/i, 'claude-haiku-4-5'],
  [/^gpt-4\.1(?!-mini)/i, 'gpt-4.1'],
  [/^deepseek-v4/i, 'deepseek-v4-pro'],
  [/^minimax-m3\.1-flash/i, 'MiniMax-M3.1-Flash'],
  [/^mimo-v2\.6/i, 'mimo-v2.6-flash'],
]

const NAME_HINT_WINDOWS: [hint: RegExp, window: number][] = [
  [/128k/i, 128_000],
  [/200k/i, 200_000],
  [/256k/i, 256_000],
  [/1m|1\.5m/i, 1_000_000],
  [/64k/i, 64_000],
  [/32k/i, 32_000],
]

export function modelSpec(model = ''): ModelSpec | undefined {
  const id = model.trim()
  const key =
    [id.toLowerCase(), id].find((candidate) => Object.hasOwn(MODEL_SPECS, candidate)) ??
    PREFIX_RULES.find(([beginning]) => beginning.test(id))?.[1]
  return key ? MODEL_SPECS[key] : undefined
}

/** The most tokens that one request may send. */
export function inputBudgetOf(model?: string): number | undefined {
  const spec = modelSpec(model)
  return spec?.maxInput ?? spec?.contextWindow
}

export function maxOutputOf(model?: string): number | undefined {
  return modelSpec(model)?.maxOutput
}

/** The window from the table, else the one that the model's name spells out. */
export function knownContextWindow(model = ''): number | undefined {
  return modelSpec(model)?.contextWindow ?? NAME_HINT_WINDOWS.find(([hint]) => hint.test(model))?.[1]
}
