import anthropic from '@lobehub/icons-static-svg/icons/anthropic.svg?no-inline'
import baichuan from '@lobehub/icons-static-svg/icons/baichuan.svg?no-inline'
import bytedance from '@lobehub/icons-static-svg/icons/bytedance.svg?no-inline'
import chatglm from '@lobehub/icons-static-svg/icons/chatglm.svg?no-inline'
import claude from '@lobehub/icons-static-svg/icons/claude.svg?no-inline'
import cohere from '@lobehub/icons-static-svg/icons/cohere.svg?no-inline'
import copilot from '@lobehub/icons-static-svg/icons/copilot.svg?no-inline'
import deepseek from '@lobehub/icons-static-svg/icons/deepseek.svg?no-inline'
import doubao from '@lobehub/icons-static-svg/icons/doubao.svg?no-inline'
import gemini from '@lobehub/icons-static-svg/icons/gemini.svg?no-inline'
import groq from '@lobehub/icons-static-svg/icons/groq.svg?no-inline'
import hunyuan from '@lobehub/icons-static-svg/icons/hunyuan.svg?no-inline'
import kimi from '@lobehub/icons-static-svg/icons/kimi.svg?no-inline'
import minimax from '@lobehub/icons-static-svg/icons/minimax.svg?no-inline'
import mistral from '@lobehub/icons-static-svg/icons/mistral.svg?no-inline'
import moonshot from '@lobehub/icons-static-svg/icons/moonshot.svg?no-inline'
import ollama from '@lobehub/icons-static-svg/icons/ollama.svg?no-inline'
import openai from '@lobehub/icons-static-svg/icons/openai.svg?no-inline'
import perplexity from '@lobehub/icons-static-svg/icons/perplexity.svg?no-inline'
import qwen from '@lobehub/icons-static-svg/icons/qwen.svg?no-inline'
import sensenova from '@lobehub/icons-static-svg/icons/sensenova.svg?no-inline'
import spark from '@lobehub/icons-static-svg/icons/spark.svg?no-inline'
import stepfun from '@lobehub/icons-static-svg/icons/stepfun.svg?no-inline'
import together from '@lobehub/icons-static-svg/icons/together.svg?no-inline'
import xiaomi from '@lobehub/icons-static-svg/icons/xiaomimimo.svg?no-inline'
import zeroone from '@lobehub/icons-static-svg/icons/zeroone.svg?no-inline'
import zhipu from '@lobehub/icons-static-svg/icons/zhipu.svg?no-inline'
import './ProviderAvatar.css'

const PROVIDER_ICONS = new Map(
  Object.entries({
    deepseek,
    qwen,
    minimax,
    openai,
    claude,
    anthropic,
    ollama,
    zhipu,
    chatglm,
    moonshot,
    kimi,
    bytedance,
    doubao,
    gemini,
    groq,
    mistral,
    cohere,
    perplexity,
    together,
    baichuan,
    spark,
    hunyuan,
    stepfun,
    sensenova,
    zeroone,
    copilot,
    xiaomi,
    mimo: xiaomi,
  }),
)

/** A provider's logo in the colour of the text; one without a logo gets its initials, always in the same colour. */
export function ProviderAvatar({ provider, size = 14 }: { provider: string; size?: number }) {
  const logo = PROVIDER_ICONS.get(provider.toLowerCase())
  const look = logo
    ? { maskImage: `url("${logo}")` }
    : {
        background: `hsl(${hueOf(provider)} 55% 45%)`,
        borderRadius: '50%',
        fontSize: Math.max(8, size * 0.55),
      }
  return (
    <span
      className="provider-avatar"
      style={{ width: size, height: size, ...look }}
      aria-hidden="true"
      data-initials={logo ? undefined : provider.slice(0, 2).toUpperCase()}
    />
  )
}

function hueOf(name: string): number {
  let hash = 0
  for (let at = 0; at < name.length; at++) hash = name.charCodeAt(at) + (hash << 5) - hash
  return Math.abs(hash) % 360
}
