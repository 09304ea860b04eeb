/** The workbench's side of the conversation with one plugin view. */

import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { LibraryInstallProgress } from '@larkspan/core/types/arduino.ts'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { t } from '../../base/i18n/text.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { preferences } from '../../base/state/preferences.ts'
import { choicesFor, deviceSelectionStore, fullFqbnOf } from '../device/deviceSelectionStore.ts'
import type { PluginViewEntry } from '../plugins/pluginContributionStore.ts'
import { eventSourcesFor } from './forwardedEvents.ts'
import {
  callHostMethod,
  type HostCall,
  type HostMethod,
  isHostMethodAllowed,
  parseHostInvoke,
} from './hostMethods.ts'
import { librariesUnderWay } from './installs.ts'
import type { HostMessage } from './messages.ts'
import { paceCalls } from './paceCalls.ts'

/**
 * Carries messages between one plugin view and the workbench. What the view posts enters through
 * `receive`, which answers with look and device state, replays a shortcut or starts a host call;
 * everything for the view leaves through `#post`. A host call is parsed and checked for
 * permission, may have to wait for proof of a click, then takes its turn in `paceCalls` and is
 * answered under its own id. `watch` adds pushes for changes and marks the view as shown until its
 * returned function runs; a call still running then goes on, and an install tells its outcome by
 * toast as well.
 */
const INSTALLS: HostMethod[] = ['core:installWithProgress', 'library:install']

export class ViewSession {
  readonly #pluginId: string
  readonly #viewId: string
  readonly #post: (message: HostMessage) => void
  readonly #isClickedIn: () => Promise<boolean>
  readonly #inTurn = paceCalls()
  /**
   * Set by the first "state.subscribe" and not reset, so a later "ready" sends the device context
   * again without a new subscription.
   */
  #wantsDevice = false
  #isShown = true

  constructor(
    { pluginId, viewId }: Pick<PluginViewEntry, 'pluginId' | 'viewId'>,
    post: (message: HostMessage) => void,
    /** Whether the user has just clicked or pressed a key in the view. */
    isClickedIn: () => Promise<boolean>,
  ) {
    this.#pluginId = pluginId
    this.#viewId = viewId
    this.#post = post
    this.#isClickedIn = isClickedIn
  }

  /** Takes whatever the view has posted. */
  receive(message: unknown): void {
    if (!isRecord(message)) return
    if (message.type === 'host.invoke') {
      this.#invoke(message)
    } else if (message.type === 'ready') {
      const { theme, language } = preferences.getState()
      this.#post({ type: 'host.ready', instanceId: this.#viewId })
      this.#post({ type: 'host.theme', theme })
      this.#post({ type: 'host.language', language })
      this.#sendDevice()
      if (this.#pluginId === ARDUINO_PLUGIN_ID) this.#sendInstalls()
    } else if (message.type === 'state.subscribe') {
      this.#wantsDevice = true
      this.#sendDevice()
    } else if (message.type === 'host.shortcut' && this.#pluginId === ARDUINO_PLUGIN_ID) {
      // An event made by script has `isTrusted` false, so the listeners in isClickedIn.ts do not
      // count this one as a key press outside the view.
      if (isRecord(message.press)) window.dispatchEvent(new KeyboardEvent('keydown', message.press))
    }
  }

  /** Tells the view of changes of look and device and of the named events, until the returned function is called. */
  watch(events: string[]): () => void {
    this.#isShown = true
    const sources = eventSourcesFor(this.#pluginId)
    const stops = [
      preferences.subscribe(({ theme, language }, before) => {
        if (theme !== before.theme) this.#post({ type: 'host.theme', theme })
        if (language !== before.language) this.#post({ type: 'host.language', language })
      }),
      deviceSelectionStore.subscribe((now, before) => {
        // The values are compared by identity, so a change elsewhere in the store pushes nothing.
        if (
          (['pluginId', 'selected', 'optionValues', 'elsewhere'] as const).some(
            (key) => now[key] !== before[key],
          )
        )
          this.#sendDevice()
      }),
      ...events.map((key) => sources.get(key)?.((value) => this.#post({ type: 'state.push', key, value }))),
    ]
    // A name in `events` that has no source for this plugin left `undefined` in `stops`, hence the
    // optional call.
    return () => {
      this.#isShown = false
      for (const stop of stops) stop?.()
    }
  }

  #invoke(message: Record<string, unknown>): void {
    const call = parseHostInvoke(message)
    if (!call || !isHostMethodAllowed(call.method, call.args, this.#pluginId)) {
      console.warn(`[Plugins] a view of ${this.#pluginId} asks for what it may not have:`, message)
      return
    }
    const answer = { type: 'host.invoke.result', id: call.id } as const
    // It takes minutes, and nobody else would tell the user who has left the view.
    const tellOfInstall = (text: 'plugin.installFailed' | 'plugin.installAsks', msg = '') => {
      // A platform install carries `id` and a library install carries `name`, so the toast falls
      // back to `id` when there is no name.
      const { id, name = id } = call.args
      if (!this.#isShown && INSTALLS.includes(call.method)) showToast(t(text, { name: String(name), msg }))
    }
    this.#run(call).then(
      (data) => {
        this.#post({ ...answer, ok: true, data })
        // Of the two installs only a library one can resolve with data: the losses that the user
        // must agree to first. Nothing has been installed then.
        if (data) tellOfInstall('plugin.installAsks')
      },
      (error) => {
        const reason = errorText(error)
        this.#post({ ...answer, ok: false, error: reason })
        tellOfInstall('plugin.installFailed', reason)
      },
    )
  }

  /**
   * The wait for a click comes before `#inTurn`, so it takes up no place among the running calls.
   * All other calls reach `#inTurn` without an await and so keep the order in which they were
   * received.
   */
  async #run({ method, args }: HostCall): Promise<unknown> {
    // An address can carry data away, which a view cannot send by itself.
    const isMeant =
      method !== 'app:openExternal' || this.#pluginId === ARDUINO_PLUGIN_ID || (await this.#isClickedIn())
    // The refusal is a resolved value, so the view receives `ok: true` with `success: false`
    // inside `data`.
    return isMeant
      ? this.#inTurn(() => callHostMethod(method, args))
      : { success: false, error: 'Needs a click in the view' }
  }

  /** A view that was left and opened again goes on showing them. */
  #sendInstalls(): void {
    // Percent 0 only says that the install is under way; the next real progress event replaces it.
    for (const name of librariesUnderWay) {
      const value: LibraryInstallProgress = { name, stage: 'installing', percent: 0 }
      this.#post({ type: 'state.push', key: 'lib:installProgress', value })
    }
  }

  #sendDevice(): void {
    const { pluginId } = deviceSelectionStore.getState()
    // While the selected device belongs to another plugin nothing is pushed, and the view keeps
    // the last context it was sent.
    if (!this.#wantsDevice || pluginId !== this.#pluginId) return
    const choices = choicesFor(pluginId)
    const { selected, optionValues } = choices
    const value = { pluginId, selected, optionValues, fullFQBN: fullFqbnOf(choices) }
    this.#post({ type: 'state.push', key: 'deviceContext', value })
  }
}
