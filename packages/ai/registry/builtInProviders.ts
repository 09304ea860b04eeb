/** The model services that are known without asking anybody. */
import type { ModelConfig, ProviderEntry, ThinkingLevel } from '@larkspan/core/types/provider.ts'

const THINKING_OFF = { thinking: { type: 'disabled' } }
const THINKING_ON = { thinking: { type: 'enabled' } }
const MINIMAX_THINKING = { thinking: { type: 'adaptive' }, reasoning_split: true }

const ON_OR_OFF = offering({ fast: THINKING_OFF, standard: THINKING_ON })
const DEEPSEEK_FLASH = offering({
  fast: THINKING_OFF,
  standard: { ...THINKING_ON, reasoning_effort: 'high' },
  deep: { ...THINKING_ON, reasoning_effort: 'max' },
})

export const CLAUDE: ProviderEntry = {
  type: 'claude',
  displayName: 'Claude (Anthropic)',
  defaultModel: 'claude-sonnet-5',
  baseURL: 'https://api.anthropic.com/v1',
  models: ['claude-sonnet-5', 'claude-opus-5', 'claude-haiku-4-5-20251001'],
  iconName: 'Claude',
}

export const BUILT_IN_PROVIDERS: readonly ProviderEntry[] = [
  {
    type: 'deepseek',
    displayName: 'DeepSeek',
    defaultModel: 'deepseek-flash',
    baseURL: 'https://api.deepseek.com',
    models: ['deepseek-flash', 'deepseek-v4-pro'],
    iconName: 'DeepSeek',
    requestParams: THINKING_ON,
    modelConfig: {
      'deepseek-v4-pro': offering({
        fast: THINKING_OFF,
        light: { ...THINKING_ON, reasoning_effort: 'low' },
        standard: { ...THINKING_ON, reasoning_effort: 'high' },
        deep: { ...THINKING_ON, reasoning_effort: 'max' },
      }),
      'deepseek-flash': DEEPSEEK_FLASH,
      // No longer offered, but saved settings still name it.
      'deepseek-v4-flash': DEEPSEEK_FLASH,
    },
  },
  {
    type: 'qwen',
    displayName: '通义千问 (Qwen)',
    defaultModel: 'qwen3.7-max',
    baseURL: 'https://dashscope.aliyuncs.com/compatible-mode/v1',
    models: ['qwen3.8-max-preview', 'qwen3.7-max', 'qwen3.7-plus', 'qwen3.6-flash'],
    iconName: 'Qwen',
  },
  {
    type: 'minimax',
    displayName: 'MiniMax',
    defaultModel: 'MiniMax-M3.1-Flash',
    baseURL: 'https://api.minimaxi.com/v1',
    models: ['MiniMax-M3.1-Flash', 'MiniMax-M3'],
    iconName: 'Minimax',
    requestParams: { reasoning_split: true },
    modelConfig: {
      // The service refuses a request that switches this model's thinking off.
      'MiniMax-M3.1-Flash': offering({
        fast: { ...MINIMAX_THINKING, reasoning_effort: 'low' },
        standard: { ...MINIMAX_THINKING, reasoning_effort: 'high' },
        deep: { ...MINIMAX_THINKING, reasoning_effort: 'max' },
      }),
      'MiniMax-M3': offering({
        fast: { ...THINKING_OFF, reasoning_split: true },
        standard: MINIMAX_THINKING,
      }),
    },
  },
  {
    type: 'mimo',
    displayName: '小米 MiMo',
    defaultModel: 'mimo-v2.6-flash',
    baseURL: 'https://api.xiaomimimo.com/v1',
    models: ['mimo-v2.6-flash', 'mimo-v2.6-pro'],
    iconName: 'XiaomiMiMo',
    requestParams: THINKING_ON,
    modelConfig: { 'mimo-v2.6-flash': ON_OR_OFF, 'mimo-v2.6-pro': ON_OR_OFF },
  },
  {
    type: 'moonshot',
    displayName: '月之暗面 (Kimi)',
    defaultModel: 'kimi-k2.7-code',
    baseURL: 'https://api.moonshot.cn/v1',
    models: ['kimi-k3', 'kimi-k2.7-code', 'kimi-k2.7-code-highspeed', 'kimi-k2.6'],
    iconName: 'Moonshot',
    modelConfig: {
      'kimi-k3': offering({ fast: {}, standard: { reasoning_effort: 'max' } }),
      'kimi-k2.6': ON_OR_OFF,
    },
  },
  {
    type: 'openai',
    displayName: 'OpenAI',
    defaultModel: 'gpt-4.1',
    baseURL: 'https://api.openai.com/v1',
    models: ['gpt-4.1', 'gpt-4.1-mini', 'gpt-4o', 'gpt-5.6-terra', 'gpt-5.6-luna'],
    iconName: 'OpenAI',
  },
  CLAUDE,
  {
    type: 'ollama',
    displayName: 'Ollama (本地)',
    defaultModel: 'llama3.2',
    baseURL: 'http://localhost:11434/v1',
    models: ['llama3.2', 'qwen3', 'deepseek-r1:8b', 'codellama', 'mistral'],
    iconName: 'Ollama',
  },
  {
    type: 'zhipu',
    displayName: '智谱 GLM',
    defaultModel: 'glm-5.2',
    baseURL: 'https://open.bigmodel.cn/api/paas/v4',
    models: ['glm-5.3', 'glm-5.2', 'glm-5.1', 'glm-5'],
    iconName: 'ChatGLM',
  },
  {
    type: 'doubao',
    displayName: '豆包 (字节跳动)',
    defaultModel: 'doubao-seed-2.0-lite',
    baseURL: 'https://ark.cn-beijing.volces.com/api/v3',
    models: ['doubao-seed-2.0-lite', 'doubao-seed-2.0-mini'],
    iconName: 'Doubao',
  },
]

/** A model that offers exactly these levels, in this order. */
function offering(thinkingParams: ModelConfig['thinkingParams']): ModelConfig {
  return { thinkingLevels: Object.keys(thinkingParams) as ThinkingLevel[], thinkingParams }
}
