import type { ChatMessage } from '@larkspan/core/types/chat.ts'

/** What the user typed during the work before would else seem to be about its result. */
export const tellWhenTyped = (messages: ChatMessage[]): ChatMessage[] =>
  messages.map((message) =>
    message.typedAfter === undefined
      ? message
      : { ...message, content: `${message.content}\n\n${noteOn(message.typedAfter)}` },
  )

const noteOn = (step: string) =>
  `[用户写这条消息时，上面的工作还在进行：${step ? `你刚做完的最后一步是 ${step}` : '你还没有做完任何一步'}。之后的步骤是在你读到它之前做的，可能与它相悖。]`
