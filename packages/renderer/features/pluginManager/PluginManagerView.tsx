/** The market and the installed plugins, or the details of one. */
import { pluginTabs } from '../plugins/pluginTabs.ts'
import './pluginManager.css'
import type { PluginListItem } from '@larkspan/core/types/plugin-runtime.ts'
import { useEffect, useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { Dialog } from '../../base/kit/Dialog.tsx'
import { PanelHeader } from '../../base/kit/PanelHeader.tsx'
import { Tabs } from '../../base/kit/Tabs.tsx'
import { manifestText } from '../plugins/manifestText.ts'
import { ProgramsStarted } from '../plugins/ProgramsStarted.tsx'
import { InstalledList } from './InstalledList.tsx'
import { InstallProgressBox } from './InstallProgressBox.tsx'
import { MarketList } from './MarketList.tsx'
import { PluginDetails } from './PluginDetails.tsx'
import { followPlugins, pluginManagerStore, switchPlugin } from './pluginManagerStore.ts'

/**
 * Each key is also the end of a text key, `pluginManager.${key}`, so a new tab needs a text of
 * that name.
 */
const TABS = ['market', 'installed'] as const

/**
 * Puts the header and the scroll area around the view, which brings neither itself.
 */
export function PluginManagerPanel() {
  const t = useText()
  return (
    <>
      <PanelHeader title={t('sidebar.plugins')} />
      <div className="side-view">
        <div className="side-view__scroll">
          <PluginManagerView />
        </div>
      </div>
    </>
  )
}

export function PluginManagerView() {
  const t = useText()
  const tab = pluginTabs((state) => state.manager)
  const error = pluginManagerStore((state) => state.error)
  const mistakes = pluginManagerStore((state) => state.mistakes)
  // Only the id is kept, and the plugin is looked up in the store's list. The details therefore
  // follow a reloaded list, and once the plugin is gone from it, the lookup finds nothing and the
  // tabs come back.
  const [openId, setOpenId] = useState<string>()
  const opened = pluginManagerStore(({ installed }) => installed?.find(({ id }) => id === openId))
  // Set by both lists, and undefined after a cancel or a failure. It is a snapshot that no reload
  // updates, so closing the prompt has to clear it. The prompt needs `active` to be exactly false:
  // an update of a plugin that is on asks nothing.
  const [justInstalled, setJustInstalled] = useState<PluginListItem>()
  // followPlugins returns its own cleanup, so it can be the effect itself. It belongs to this
  // component and not to the lists, so opening a plugin's details neither stops the listening nor
  // clears the error.
  useEffect(followPlugins, [])

  return (
    <div className="plugin-manager ui-stack">
      {opened ? (
        <PluginDetails plugin={opened} onBack={() => setOpenId(undefined)} />
      ) : (
        <>
          <Tabs
            items={TABS.map((key) => ({ key, label: t(`pluginManager.${key}`) }))}
            activeKey={tab}
            onChange={(manager) => pluginTabs.setState({ manager })}
          />
          {error && (
            <p className="ui-notice ui-tone--error" role="alert">
              {error}
            </p>
          )}
          {mistakes && (
            <p className="ui-notice ui-tone--warning" role="status">
              {mistakes}
            </p>
          )}
          <InstallProgressBox />
          {tab === 'market' ? (
            <MarketList onInstalled={setJustInstalled} />
          ) : (
            <InstalledList onInstalled={setJustInstalled} onOpen={setOpenId} />
          )}
        </>
      )}
      {justInstalled?.active === false && (
        <EnablePrompt plugin={justInstalled} onClose={() => setJustInstalled(undefined)} />
      )}
    </div>
  )
}

/**
 * Both buttons and the dialog's own closing go through `answer`, so dismissing the dialog counts
 * as a no and is sent like one.
 */
function EnablePrompt({ plugin, onClose }: { plugin: PluginListItem; onClose(): void }) {
  const t = useText()
  // The core keeps a no as well, so that no project switches the plugin on.
  function answer(active: boolean) {
    // Closing comes first, so the prompt does not wait for the request. A failure then appears in
    // the store's error and not in the dialog.
    onClose()
    void switchPlugin(plugin.id, active)
  }
  const buttons = (
    <>
      <Button onClick={() => answer(false)}>{t('pluginManager.prompt.later')}</Button>
      <Button data-autofocus variant="primary" onClick={() => answer(true)}>
        {t('pluginManager.prompt.enable')}
      </Button>
    </>
  )
  return (
    <Dialog
      open
      isUnasked
      width={400}
      title={t('pluginManager.prompt.title', { name: manifestText(plugin.id, plugin.name) })}
      footer={buttons}
      onClose={() => answer(false)}
    >
      {plugin.replaces && (
        <p className="ui-notice ui-tone--warning">
          {t('pluginManager.prompt.replaces', { name: manifestText(plugin.id, plugin.replaces) })}
        </p>
      )}
      {t('pluginManager.prompt.text')}
      <ProgramsStarted pluginId={plugin.id} />
    </Dialog>
  )
}
