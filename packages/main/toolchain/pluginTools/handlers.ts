/** The page's requests to run what plugins provide: capabilities, commands and device panels. */

import { fieldsOf } from '@larkspan/core/json/jsonFields.ts'
import { isCapabilityId } from '@larkspan/core/plugins/capabilities.ts'
import { sendToPage } from '../../base/events.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'
import { findBuilds } from '../../base/tools/namedBuilds.ts'
import { textArg } from '../../base/tools/toolContext.ts'
import { refusal } from './runBinding.ts'
import { runCapability } from './runCapability.ts'
import { runCommand } from './runCommand.ts'
import { listDeviceItems, loadDeviceOptions, setDeviceOption } from './runDevicePanel.ts'
import { callFromWorkbench } from './workbenchCalls.ts'

/**
 * What names no known capability, or a command id without a dot, is refused before
 * `callFromWorkbench` is reached; the other runs get their context from it. An empty `projectPath`
 * is passed on as undefined. The panel's own `context` is renamed to `selection`, because the
 * callback's parameter has that name.
 */
export const pluginToolHandlers = {
  'capability:run': ({ cap, params = {}, buildId }) =>
    isCapabilityId(cap)
      ? callFromWorkbench((context) => runCapability(cap, params, context), {
          buildId,
          projectPath: textArg(params.projectPath) || undefined,
        })
      : refusal('capability.unknown', { cap }),

  'command:invoke': ({ commandId, args }) =>
    commandId.includes('.')
      ? callFromWorkbench((context) => runCommand(commandId, fieldsOf(args), context))
      : refusal('command.unqualified'),

  'compile:cancel': ({ buildId }) => {
    const builds = findBuilds(buildId)
    const line = say('pluginTools.cancelNotice')
    // The notice carries the name of the first build found. If none is found it still goes out,
    // with an empty build id and path.
    const name = builds[0]?.name ?? { buildId: '', projectPath: '' }
    // Sent before the aborts, so that it stands ahead of whatever the builds print while they end.
    sendToPage('compile:onOutput', { type: 'stdout', line, ...name })
    // Stops every build that was found, not just the one named in the notice, and does not wait
    // for them to end.
    for (const { cancel } of builds) cancel.abort()
  },

  'devicePanel:listItems': (request) => callFromWorkbench((context) => listDeviceItems(request, context)),
  'devicePanel:loadOptions': ({ context: selection, ...request }) =>
    callFromWorkbench((context) => loadDeviceOptions(request, fieldsOf(selection), context)),
  'devicePanel:setOption': ({ name = '', value, ...request }) =>
    callFromWorkbench((context) => setDeviceOption(request, { name, value: textArg(value) }, context)),
} satisfies SomeHandlers
