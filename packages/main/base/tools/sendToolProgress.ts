/** The line in the chat that says what a long tool is doing. */
import { sendToPage } from '../events.ts'

export function sendToolProgress(tool: string, status: 'running' | 'done', message: string): void {
  sendToPage('ai:toolProgress', { tool, status, message })
}
