/*
 * Shows what the market offers, with a badge, a note or a button on each row that depends on the
 * installed copy. The store's market is undefined while it loads, null where there is none, and
 * otherwise an object that can carry plugins and an error together. Without plugins the whole list
 * gives way to a panel; an error beside plugins is only a notice above them, so the rows stay
 * usable. A retry sets the market back to undefined, which brings the loading panel back.
 */
import type { MarketPluginEntry, PluginListItem } from '@larkspan/core/types/plugin-runtime.ts'
import { Store } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { Badge } from '../../base/kit/Badge.tsx'
import { Button } from '../../base/kit/Button.tsx'
import { EmptyPanel } from '../../base/kit/EmptyPanel.tsx'
import { pluginTabs } from '../plugins/pluginTabs.ts'
import { compareVersions } from './compareVersions.ts'
import { PluginRow } from './PluginRow.tsx'
import { installFromMarket, pluginManagerStore, retryMarket } from './pluginManagerStore.ts'

interface Props {
  onInstalled(plugin?: PluginListItem): void
}

export function MarketList({ onInstalled }: Props) {
  const t = useText()
  const market = pluginManagerStore((state) => state.market)
  if (market === undefined) return <EmptyPanel desc={t('pluginManager.loading')} />
  // Null becomes no plugins and no error here, so it ends in the empty panel below, where
  // `!market` adds the explanation.
  const { plugins = [], error } = market ?? {}
  const retry = (
    <Button size="sm" onClick={retryMarket}>
      {t('app.retry')}
    </Button>
  )
  if (plugins.length === 0) {
    const toInstalled = (
      <Button size="sm" onClick={() => pluginTabs.setState({ manager: 'installed' })}>
        {t('pluginManager.installed')}
      </Button>
    )
    return (
      <EmptyPanel
        icon={<Store />}
        title={error ?? t('pluginManager.marketEmpty')}
        desc={!market && t('pluginManager.noMarket')}
        action={error ? retry : toInstalled}
      />
    )
  }
  return (
    <>
      {error && (
        <p className="ui-notice ui-tone--warning">
          {error} {retry}
        </p>
      )}
      <ul className="plugin-list">
        {plugins.map((entry) => (
          <PluginRow key={entry.id} plugin={entry}>
            <Offer entry={entry} onInstalled={onInstalled} />
          </PluginRow>
        ))}
      </ul>
    </>
  )
}

function Offer({ entry, onInstalled }: Props & { entry: MarketPluginEntry }) {
  const t = useText()
  const { id, version } = entry
  const busy = pluginManagerStore((state) => state.busy)
  const own = pluginManagerStore(({ installed }) => installed?.find((plugin) => plugin.id === id))
  // Checked first, so an entry in development offers no button even when an older copy is
  // installed.
  if (entry.developing) {
    return (
      <span title={t('pluginManager.developingHint')}>
        <Badge>{t('pluginManager.developing')}</Badge>
      </span>
    )
  }
  // An installed copy decides by its version: 1.10 against an offered 1.2 is only noted, while 1.2
  // against 1.10 falls through to the update button. Without a copy, only an entry that is not
  // built in reaches the install button.
  if (own ? compareVersions(own.version, version) >= 0 : entry.builtin) {
    return <span className="ui-note">{t(own ? 'pluginManager.installed' : 'pluginManager.builtin')}</span>
  }
  const [idle, working] = own ? (['update', 'updating'] as const) : (['install', 'installing'] as const)
  // Work on one plugin disables the buttons of all rows, but only the row whose id is in busy
  // changes its wording.
  return (
    <Button size="sm" disabled={busy.length > 0} onClick={() => installFromMarket(id).then(onInstalled)}>
      {t(`pluginManager.${busy.includes(id) ? working : idle}`, { version })}
    </Button>
  )
}
