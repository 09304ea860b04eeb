import { joinTables } from '@larkspan/core/json/joinTables.ts'
import { checkpointHandlers } from './checkpoints/handlers.ts'
import { conflictHandlers } from './conflicts/handlers.ts'
import { remoteHandlers } from './remote/handlers.ts'
import { repoHandlers } from './repo/handlers.ts'
import { reviewHandlers } from './review/handlers.ts'

export const gitHandlers = joinTables(
  repoHandlers,
  conflictHandlers,
  remoteHandlers,
  checkpointHandlers,
  reviewHandlers,
)
