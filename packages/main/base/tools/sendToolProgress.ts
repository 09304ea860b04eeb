/** The line in the chat that says what a long tool is doing. What the user has begun is none of the agent's work. */
import type { BuildName } from '@larkspan/core/types/build.ts'
import { sendToPage } from '../events.ts'

export function sendToolProgress(
  { isAgents }: BuildName,
  tool: string,
  status: 'running' | 'done',
  message: string,
): void {
  if (isAgents) sendToPage('ai:toolProgress', { tool, status, message })
}
