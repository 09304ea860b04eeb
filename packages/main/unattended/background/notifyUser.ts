import { errorText } from '@larkspan/core/result.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { AgentRunRecord } from '@larkspan/core/unattended/agentRun.ts'
import { desktop } from '../../base/desktop.ts'
import { sendToPage } from '../../base/events.ts'
import { say } from '../../base/say.ts'

const MAX_BODY_CHARS = 200

/** Tells a user who is in another program that a run needs them or has ended; a click leads to it. Never rejects. */
export async function notifyUser({
  state,
  sessionId,
  title,
  pending,
  error,
  changedFiles,
}: AgentRunRecord): Promise<void> {
  if (state !== 'needs_input' && state !== 'review' && state !== 'failed' && state !== 'done') return
  const bodies = {
    needs_input: pending?.title ?? '',
    review: [say('background.notice.files', { n: changedFiles ?? 0 }), error].join('\n'),
    failed: error,
    done: title,
  }
  try {
    const { window } = desktop()
    if (await window.isFocused()) return
    await desktop().notify({
      title: `${say(`background.notice.${state}`)} · ${title}`,
      body: cutText(bodies[state].trim(), MAX_BODY_CHARS),
      onClick: () => window.show().then(() => sendToPage('agents:open', { sessionId })),
    })
  } catch (cause) {
    console.warn('[agents] The notification was not shown:', errorText(cause))
  }
}
