/** What the market's rows and the installed ones have in common. */

import type { PluginListItem } from '@larkspan/core/types/plugin-runtime.ts'
import type { ReactNode } from 'react'
import { joinClasses } from '../../base/kit/joinClasses.ts'
import { PluginIcon } from '../../base/kit/PluginIcon.tsx'
import { manifestText } from '../plugins/manifestText.ts'

/**
 * MarketList passes its entries here too, so a field added to this type has to exist on a market
 * entry as well as on an installed plugin.
 */
type Shown = Pick<PluginListItem, 'id' | 'name' | 'version' | 'description' | 'icon'>

interface PluginRowProps {
  plugin: Shown
  isDimmed?: boolean
  /** On the icon's corner, and after the version. */
  iconMark?: ReactNode
  marks?: ReactNode
  onOpen?(): void
  /** At the row's end. */
  children: ReactNode
}

export function PluginRow({ plugin, isDimmed, iconMark, marks, onOpen, children }: PluginRowProps) {
  // Only a row that can be opened gets a button; in the market the same text is a plain div that
  // takes no focus. The children are placed outside this element, because a button must not
  // contain other buttons.
  const Text = onOpen ? 'button' : 'div'
  const name = manifestText(plugin.id, plugin.name)
  return (
    <li className={joinClasses('plugin-row', isDimmed && 'is-inactive')} aria-label={name}>
      <PluginTile plugin={plugin} size={18}>
        {iconMark}
      </PluginTile>
      <Text className="plugin-row__text" title={manifestText(plugin.id, plugin.description)} onClick={onOpen}>
        <span className="plugin-row__name">
          <b className="ui-cut" title={name}>
            {name}
          </b>
          {plugin.version && <span className="ui-note">v{plugin.version}</span>}
          {marks}
        </span>
        <span className="ui-note ui-cut">{manifestText(plugin.id, plugin.description)}</span>
      </Text>
      <div className="plugin-row__end">{children}</div>
    </li>
  )
}

export function PluginTile({
  plugin,
  size,
  children,
}: {
  plugin: Shown
  size: number
  children?: ReactNode
}) {
  // Destructuring takes the first character, so "probe" gives "P", and an empty name falls back to
  // "?". String() keeps a name that is a number from throwing here.
  const [initial = '?'] = String(plugin.name)
  return (
    <span className="plugin-tile">
      {plugin.icon ? <PluginIcon icon={plugin.icon} size={size} /> : initial.toUpperCase()}
      {children}
    </span>
  )
}
