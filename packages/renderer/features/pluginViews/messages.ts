/** The messages between the workbench and a plugin's view. Plugin authors write against them. */
import type { Language } from '@larkspan/core/i18n/lookup.ts'

export type ViewMessage =
  | { type: 'ready' }
  /** Asks for the device context, now and at every change. */
  | { type: 'state.subscribe' }
  /** A call that is malformed or not allowed gets no answer. */
  | { type: 'host.invoke'; id: string; method: string; args?: object }
  /** A key with Ctrl or Command, which the frame would keep to itself. Taken only from the shipped plugin. */
  | { type: 'host.shortcut'; press: KeyboardEventInit }

export type HostMessage =
  | { type: 'host.ready'; instanceId: string }
  | { type: 'host.theme'; theme: string }
  | { type: 'host.language'; language: Language }
  | ({ type: 'host.invoke.result'; id: string } & (
      | { ok: true; data: unknown }
      | { ok: false; error: string }
    ))
  /** `key` is "deviceContext" or the name of an event. */
  | { type: 'state.push'; key: string; value: unknown }
