/** The line in the chat that says what a long tool is doing. */
import type { BuildName } from '@larkspan/core/types/build.ts'
import { sendToPage } from '../events.ts'

export function sendToolProgress(
  tool: string,
  status: 'running' | 'done',
  message: string,
  build?: BuildName,
): void {
  sendToPage('ai:toolProgress', { tool, status, message, ...build })
}
