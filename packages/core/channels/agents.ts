/** Background agents in copies of the project. */

import { anything, fields, list, maybe, text } from '../json/checks.ts'
import { request, requestBy, requestWith, shapedEvent, signal } from './define.ts'

export const agents = {
  list: request('agents:list').gives<unknown>(),
  peek: request('agents:peek', 'sessionId').gives<unknown>(),
  messages: request('agents:messages', 'sessionId').gives<unknown>(),
  send: request('agents:send', 'sessionId', 'text').gives<unknown>(),
  start: requestWith('agents:start', anything).gives<unknown>(),
  stop: request('agents:stop', 'sessionId').gives<unknown>(),
  resolve: requestWith('agents:resolve', anything).gives<unknown>(),
  getPatch: request('agents:getPatch', 'sessionId').gives<unknown>(),
  openWorktree: request('agents:openWorktree', 'sessionId').gives<unknown>(),
  apply: requestBy(
    'agents:apply',
    fields({ sessionId: text, paths: maybe(list(text)) }),
    (sessionId: string, options?: { paths?: string[] }) => ({
      sessionId,
      ...(options?.paths && { paths: options.paths }),
    }),
  ).gives<unknown>(),
  discard: request('agents:discard', 'sessionId').gives<unknown>(),
  archive: request('agents:archive', 'sessionId').gives<unknown>(),
  onChanged: signal('agents:changed'),
  onOpen: shapedEvent('agents:open', (payload): { sessionId?: string } => payload ?? {}),
}
