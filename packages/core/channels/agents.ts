/** Background agents in copies of the project. */
import { anything, request, requestBy, requestWith, shapedEvent, signal } from './define.ts'

export const agents = {
  list: request('agents:list').gives<any>(),
  peek: request('agents:peek', 'sessionId').gives<any>(),
  messages: request('agents:messages', 'sessionId').gives<any>(),
  send: request('agents:send', 'sessionId', 'text').gives<any>(),
  start: requestWith('agents:start', anything).gives<any>(),
  stop: request('agents:stop', 'sessionId').gives<any>(),
  resolve: requestWith('agents:resolve', anything).gives<any>(),
  getPatch: request('agents:getPatch', 'sessionId').gives<any>(),
  openWorktree: request('agents:openWorktree', 'sessionId').gives<any>(),
  apply: requestBy('agents:apply', (sessionId: string, options?: { paths?: string[] }) => ({
    sessionId,
    ...(options?.paths && { paths: options.paths }),
  })).gives<any>(),
  discard: request('agents:discard', 'sessionId').gives<any>(),
  archive: request('agents:archive', 'sessionId').gives<any>(),
  onChanged: signal('agents:changed'),
  onOpen: shapedEvent('agents:open', (payload): { sessionId?: string } => payload ?? {}),
}
