/** What a plugin's view may ask of the workbench. Plugin authors write against these names and arguments. */

import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { bridge, toolchainAPI } from '../../base/bridge.ts'
import { cancelLibrary, installLibrary, installPlatform } from './installs.ts'

/** Passed on as they came: the core checks each against its channel. */
type Args = Record<string, any>
/**
 * Defines each method a view can call as a pair: a permission check and the function that does the
 * work. A message goes through `parseHostInvoke`, then `isHostMethodAllowed`, then
 * `callHostMethod`, in that order, because the last does not check permission itself. Both halves
 * of a pair read the same `args` object, so the plugin id that was checked is the one passed on.
 */
type Permission = (args: Args, pluginId: string) => boolean

const always: Permission = () => true
const arduinoOnly: Permission = (_args, pluginId) => pluginId === ARDUINO_PLUGIN_ID
/**
 * A missing `pluginId` is undefined and equals no plugin's id, so a view must name its own plugin
 * in the arguments.
 */
const ownPlugin: Permission = (args, pluginId) => args.pluginId === pluginId
/**
 * The same rule for the settings methods, which carry the plugin's id in `id` instead of
 * `pluginId`.
 */
const ownSettings: Permission = (args, pluginId) => args.id === pluginId
/**
 * The dot is part of the test: for plugin "abc", "abc.run" passes while "abcd.run" does not.
 * `String` lets a missing or non-text id fail the test instead of throwing.
 */
const ownCommand: Permission = (args, pluginId) => String(args.commandId).startsWith(`${pluginId}.`)

const { app, core, library, plugins } = bridge
const { backend, capability, command, devicePanel, toolchain } = toolchainAPI

/**
 * `satisfies` checks every pair but keeps the literal keys, from which `HostMethod` is derived. A
 * new entry therefore becomes callable from views at once, under the permission written beside it.
 */
export const PLUGIN_HOST_METHODS = {
  'capability:run': [always, (args) => capability.run(args.cap, args.params)],
  'app:openExternal': [always, (args) => app.openExternal(String(args.url ?? ''))],
  'command:invoke': [ownCommand, (args) => command.invoke(args.commandId, args.args)],
  'devicePanel:listItems': [
    ownPlugin,
    (args) => devicePanel.listItems(args.selectorId, args.query, args.projectPath, args.pluginId),
  ],
  'devicePanel:loadOptions': [
    ownPlugin,
    (args) => devicePanel.loadOptions(args.context, args.projectPath, args.pluginId),
  ],
  'devicePanel:setOption': [
    ownPlugin,
    (args) => devicePanel.setOption(args.name, args.value, args.projectPath, args.pluginId),
  ],
  'backend:invoke': [
    ownPlugin,
    (args) =>
      backend.invoke(
        args.pluginId,
        args.backendId,
        args.method,
        args.params,
        args.projectPath,
        args.timeoutMs,
      ),
  ],
  'plugins:getSettings': [ownSettings, (args) => plugins.getSettings(args.id)],
  'plugins:setSettings': [ownSettings, (args) => plugins.setSettings(args.id, args.patch)],
  'toolchain:resolve': [always, (args) => toolchain.resolve(args.projectPath ?? '')],
  'toolchain:status': [ownPlugin, (args) => toolchain.status(args.pluginId)],
  'toolchain:detect': [ownPlugin, (args) => toolchain.detect(args.pluginId)],
  'toolchain:install': [ownPlugin, (args) => toolchain.install(args.pluginId)],
  'core:search': [arduinoOnly, (args) => core.search(args.query)],
  'core:isStandIn': [arduinoOnly, () => core.isStandIn()],
  'core:fetchCli': [arduinoOnly, () => core.fetchCli()],
  'core:fetchIndexes': [arduinoOnly, () => core.fetchIndexes()],
  'core:updateIndex': [arduinoOnly, () => core.updateIndex()],
  'core:list': [arduinoOnly, () => core.list()],
  'core:installWithProgress': [arduinoOnly, (args) => installPlatform(args.id, args.version)],
  'core:cancelInstall': [arduinoOnly, (args) => core.cancelInstall(args.id)],
  'library:search': [arduinoOnly, (args) => library.search(args.query)],
  'library:updateIndex': [arduinoOnly, () => library.updateIndex()],
  'library:refresh': [arduinoOnly, () => library.refresh()],
  'library:findLosses': [arduinoOnly, (args) => library.findLosses(args.name)],
  'library:list': [arduinoOnly, () => library.list()],
  'library:install': [
    arduinoOnly,
    (args) => installLibrary(args.name, args.version, args.asksFirst === true),
  ],
  'library:cancelInstall': [arduinoOnly, (args) => cancelLibrary(args.name)],
  'library:uninstall': [arduinoOnly, (args) => library.uninstall(args.name)],
} satisfies Record<string, [Permission, (args: Args) => Promise<unknown>]>

export type HostMethod = keyof typeof PLUGIN_HOST_METHODS

export interface HostCall {
  id: string
  method: HostMethod
  args: Args
}

/** The call that a "host.invoke" message asks for; nothing when it is malformed or names no method. */
export function parseHostInvoke({ id, method, args }: Record<string, unknown>): HostCall | undefined {
  // `Object.hasOwn` leaves out inherited names: "toString" would be found by a plain lookup or by
  // `in`, yet it is no pair. The cast of `method` below rests on this check. An empty id is
  // refused as well.
  if (
    typeof id !== 'string' ||
    !id ||
    typeof method !== 'string' ||
    !Object.hasOwn(PLUGIN_HOST_METHODS, method)
  )
    return undefined
  // Arguments that are not a record become an empty one, so permissions and calls can read fields
  // without a guard.
  return { id, method: method as HostMethod, args: isRecord(args) ? args : {} }
}

export const isHostMethodAllowed = (method: HostMethod, args: Args, pluginId: string): boolean =>
  PLUGIN_HOST_METHODS[method][0](args, pluginId)

/**
 * Being async, it turns a synchronous throw into a rejection. `paceCalls` needs that: a throw out
 * of `call()` would skip the step that makes room, and the place would stay taken.
 */
export const callHostMethod = async (method: HostMethod, args: Args): Promise<unknown> =>
  PLUGIN_HOST_METHODS[method][1](args)
