import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { attempt, type Result } from '@larkspan/core/result.ts'
import { X } from 'lucide-react'
import { useTransition } from 'react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { Badge } from '../../base/kit/Badge.tsx'
import { Button } from '../../base/kit/Button.tsx'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { removeServer, type ServerSummary, toggleServer } from './mcpServers.ts'
import { mcpStatusStore } from './mcpStatusStore.ts'

const TONES = {
  connected: 'success',
  'needs-auth': 'warning',
  connecting: 'warning',
  failed: 'error',
  disabled: 'muted',
}

/** `onError` hears why an action failed, and the empty text when the next one begins. */
export function McpServerRow({ server, onError }: { server: ServerSummary; onError(text: string): void }) {
  const t = useText()
  const { id, name, type, target, enabled, autoApprove } = server
  const status = mcpStatusStore(({ statuses }) => statuses[name])
  const { state = 'disabled', error, awaitingAuth, usesSignIn } = status ?? {}
  const isRemote = type !== 'stdio'
  const [hasAsked, whileAsking] = useTransition()
  const isSigningIn = awaitingAuth || hasAsked
  const offersSignIn =
    state === 'needs-auth' || (state === 'failed' && usesSignIn) || (state === 'connecting' && hasAsked)

  const action = (failure: AppTextKey, work: () => Promise<Result>) => async () => {
    onError('')
    const answer = await attempt(work)
    if (!answer.ok) onError(t(failure, { error: answer.error }))
  }
  const authorize = () => whileAsking(action('mcp.authorize.failed', () => bridge.mcp.authorize(name)))

  return (
    <li className="mcp-server" aria-label={name}>
      <input
        className="ui-check"
        type="checkbox"
        checked={enabled}
        title={t('mcp.server.enable')}
        onChange={action('mcp.saveFailed', () => toggleServer(id))}
      />
      <div className="mcp-server__text">
        <div className="mcp-server__name">
          <b className="ui-cut" title={name}>
            {name}
          </b>
          <Badge>{type.toUpperCase()}</Badge>
          {autoApprove && <Badge tone="warning">autoApprove</Badge>}
        </div>
        <div className="ui-note ui-cut" title={target}>
          {target}
        </div>
      </div>
      <div className="mcp-server__end">
        <span className={`mcp-server__state ui-note ui-tone--${TONES[state]}`} title={error}>
          <span className="ui-dot" />
          {t(`mcp.state.${state}`)}
        </span>
        {isRemote && offersSignIn && (
          <Button size="sm" title={t('mcp.authorize.hint')} loading={isSigningIn} onClick={authorize}>
            {t(isSigningIn ? 'mcp.authorize.running' : 'mcp.authorize')}
          </Button>
        )}
        {isRemote && state === 'connected' && (
          <>
            <Button size="sm" variant="ghost" onClick={authorize}>
              {t('mcp.authorize.again')}
            </Button>
            <Button
              size="sm"
              variant="ghost"
              title={t('mcp.clearAuth.hint')}
              onClick={action('mcp.clearAuth.failed', () => bridge.mcp.clearAuth(name))}
            >
              {t('mcp.clearAuth')}
            </Button>
          </>
        )}
        <IconButton
          size="sm"
          label={t('mcp.server.remove')}
          icon={<X />}
          onClick={action('mcp.saveFailed', () => removeServer(id))}
        />
      </div>
      {error && <p className="mcp-server__error ui-note ui-tone--error">{error}</p>}
    </li>
  )
}
