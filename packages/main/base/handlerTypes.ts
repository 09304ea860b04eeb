/** The handlers that the table of channels asks for. */
import type { Handlers } from '@larkspan/core/channels/define.ts'
import type { coreOnly, roreruzOZI, toolchainAPI } from '@larkspan/core/channels/index.ts'

export type AllHandlers = Handlers<typeof roreruzOZI> &
  Handlers<typeof toolchainAPI> &
  Handlers<typeof coreOnly>

/** One feature's handlers: `export const boardHandlers = { … } satisfies SomeHandlers`. */
export type SomeHandlers = Partial<AllHandlers>
