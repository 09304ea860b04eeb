/**
 * Asked a question, or to go on with its work, the model rightly tells of the calls of earlier turns. What it is ordered it
 * must do now.
 */
import type { ChatMessage } from '@larkspan/core/types/chat.ts'
import type { AgentRunnerOptions } from '@larkspan/engine/run/AgentRunnerOptions.ts'
import { lastUserContent } from '../turn/lastUserContent.ts'
import { checkHallucination } from './checkHallucination.ts'

const SENTENCE_END = /(?<=[.?!])\s+|(?<=[。？！\n])/
const COURTESY = /^(?:thanks?|thank you|great|good|ok(?:ay)?|谢谢|好的?)$/i
const QUESTION = /[?？]$/
/** "Can you upload it?", "How do I make it blink?" */
const ORDER_AS_QUESTION =
  /\b(?:can|could|will|would|won't|shall|should|may|might|please|possible|mind)\b|^(?:(?:and|so) )?(?:how (?:do|to|about)|what about|why (?:not|don't))\b|能|可以|可否|会不会|要不|帮|请|把|再|怎么|如何|不如|为什么不|为何不|[好行]吗|吧/i
/** "What did you do there?", but not "Have the LED blink as you did there". */
const ABOUT_THE_PAST = [
  {
    asks: /^(?:(?:and|so|please|can you|could you) )*(?:which|what|how many|(?:why|where|when|how) (?:did|was|were)|did|have you|has|was|were|list|show|tell|summari[sz]e|recap|explain)\b/i,
    past: /\b(?:did|have|has|was|were) (?:you|we|it|the|that|any\w*|all)\b|\byou(?:'ve| have)? (?:just |already )?(?:did|made|wrote|\w+ed)\b|\byour (?:\w+ )?(?:changes|edits)\b/i,
  },
  {
    asks: /^(?:is|are)\b/i,
    past: /^\w+ (?:you|it|they|everything|(?:the|all) (?:\w+ )?\w+) (?:all |already )?(?:done|finished|changed|written|compiled|uploaded|installed|tested)\b/i,
  },
  {
    asks: /^[^把再]*(?:什么|哪|几个|多少|吗|没$|如何|有没有|总结|列出|说明|告诉我)[^把再]*$/,
    past: /刚才|之前|上次|改动|进度|[了过]/,
  },
]

export function claimsCheckFor(messages: readonly ChatMessage[]): AgentRunnerOptions['checkHallucination'] {
  const earlier =
    messages.at(-1)?.goesOn || onlyAsks(lastUserContent(messages))
      ? messages.flatMap(({ tool_calls = [] }) => tool_calls.map((call) => call.function.name))
      : []
  return (text, calledTools) => checkHallucination(text, new Set([...earlier, ...calledTools]))
}

/** And nothing else: "Did you change a.ino? Now change b.ino." is an order. */
function onlyAsks(request: string): boolean {
  const sentences = request
    .split(SENTENCE_END)
    .map((sentence) => sentence.trim())
    .filter(Boolean)
  return sentences.length > 0 && sentences.every(isAnsweredFromHistory)
}

function isAnsweredFromHistory(sentence: string): boolean {
  const words = sentence.replace(/[.?!。？！]+$/, '')
  if (COURTESY.test(words) || (QUESTION.test(sentence) && !ORDER_AS_QUESTION.test(words))) return true
  return ABOUT_THE_PAST.some(({ asks, past }) => asks.test(words) && past.test(words))
}
