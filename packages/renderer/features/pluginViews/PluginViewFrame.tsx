/** A plugin's own page, in a frame that may run scripts and nothing else. Messages are its only link to the workbench. */

import { useEffect, useLayoutEffect, useMemo, useRef } from 'react'
import { toServedAddress } from '../../base/bridge.ts'
import { preferences } from '../../base/state/preferences.ts'
import { manifestText } from '../plugins/manifestText.ts'
import type { PluginViewEntry } from '../plugins/pluginContributionStore.ts'
import { isClickedIn } from './isClickedIn.ts'
import { ViewSession } from './ViewSession.ts'
import { viewAddress } from './viewAddress.ts'
import './pluginViews.css'

export function PluginViewFrame({
  entry: { pluginId, pluginName, viewId, view },
}: {
  entry: PluginViewEntry
}) {
  const frame = useRef<HTMLIFrameElement>(null)
  // A later theme arrives as a message; in the address it would reload the page.
  const address = useMemo(
    () => toServedAddress(viewAddress(pluginId, view.entry, preferences.getState().theme)),
    [pluginId, view.entry],
  )
  // The frame has no origin that could be named as the target.
  const session = useMemo(
    () =>
      new ViewSession(
        { pluginId, viewId },
        (message) => frame.current?.contentWindow?.postMessage(message, '*'),
        () => isClickedIn(frame.current),
      ),
    [pluginId, viewId],
  )

  // Before the frame can load, or its "ready" might find nobody listening.
  useLayoutEffect(() => {
    const hear = ({ source, data }: MessageEvent) =>
      source === frame.current?.contentWindow && session.receive(data)
    window.addEventListener('message', hear)
    return () => window.removeEventListener('message', hear)
  }, [session])
  useEffect(() => session.watch(view.events ?? []), [session, view.events])

  return (
    <iframe
      ref={frame}
      className="plugin-view"
      sandbox="allow-scripts"
      src={address}
      // The keyboard that it was given while it loaded is not passed on to the new page.
      onLoad={({ currentTarget }) => {
        if (document.activeElement !== currentTarget) return
        currentTarget.blur()
        currentTarget.focus()
      }}
      title={`${pluginName} · ${manifestText(pluginId, view.title ?? view.id)}`}
    />
  )
}
