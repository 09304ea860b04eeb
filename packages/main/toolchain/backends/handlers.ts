/** The page's requests about the backends of plugins. */

import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { ensureBackend, listBackends, restartBackend, stopPluginBackends } from './backendManager.ts'
import { getArduinoReadiness } from './daemonBackend.ts'

/**
 * Reads are answered at once from memory, and 'backend:getStatus' tells only of the Arduino
 * daemon.
 */
export const backendHandlers = {
  'backend:getStatus': () => getArduinoReadiness(),
  'backend:list': () => listBackends(),
  'backend:start': ({ pluginId }) => ensureBackend(pluginId),
  'backend:restart': ({ pluginId, backendId }) => restartBackend(pluginId, backendId),
  'backend:stop': async ({ pluginId }) => {
    // Awaited, so the page hears ok only after the backends have stopped; a plugin without any
    // gets it too.
    await stopPluginBackends(pluginId)
    return { ok: true }
  },
} satisfies SomeHandlers
