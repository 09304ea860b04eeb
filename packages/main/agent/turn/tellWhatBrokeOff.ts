import type { ChatMessage } from '@larkspan/core/types/chat.ts'
import { brokenTask } from './lastUserContent.ts'

const CHECK_FIRST =
  '[上面的工作中途中断过。被中断的写入或命令可能已经生效，或只完成了一部分：先查看实际结果，再决定是否重做。已经完成的步骤不要重复。]'

/** A request to go on brings its task along, which must hold when all before it is folded into a summary. */
export const tellWhatBrokeOff = (messages: ChatMessage[]): ChatMessage[] =>
  messages.map((message, position) =>
    message.goesOn
      ? {
          ...message,
          content: `${message.content}\n\n${CHECK_FIRST}\n\n任务原文：\n${brokenTask(messages, position)}`,
        }
      : message,
  )
