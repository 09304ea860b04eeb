import { errorText } from '@larkspan/core/result.ts'
import { deleteSessionFully } from '../../agent/sessions/chatSessions.ts'
import { log } from './log.ts'

/** The chats of runs are listed nowhere, so they must go when their runs do. */
export function deleteRunSessions(sessionIds: readonly string[]): void {
  for (const id of sessionIds) {
    try {
      deleteSessionFully(id)
    } catch (error) {
      log(`The chat ${id} stays: ${errorText(error)}`)
    }
  }
}
