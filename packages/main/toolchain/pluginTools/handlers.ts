/** The page's requests to run what plugins provide: capabilities, commands and device panels. */

import { fieldsOf } from '@larkspan/core/json/jsonFields.ts'
import { isCapabilityId } from '@larkspan/core/plugins/capabilities.ts'
import { sendToPage } from '../../base/events.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'
import { textArg } from '../../base/tools/toolContext.ts'
import { cancelCompile } from '../arduino/compile/compileTool.ts'
import { refusal } from './runBinding.ts'
import { runCapability } from './runCapability.ts'
import { runCommand } from './runCommand.ts'
import { listDeviceItems, loadDeviceOptions, setDeviceOption } from './runDevicePanel.ts'
import { cancelRuns, queryContext, runContext } from './workbenchCalls.ts'

export const pluginToolHandlers = {
  'capability:run': ({ cap, params = {} }) =>
    isCapabilityId(cap) ? runCapability(cap, params, runContext()) : refusal('capability.unknown', { cap }),

  'command:invoke': ({ commandId, args }) =>
    commandId.includes('.')
      ? runCommand(commandId, fieldsOf(args), runContext())
      : refusal('command.unqualified'),

  'compile:cancel': () => {
    sendToPage('compile:onOutput', { type: 'stdout', line: say('pluginTools.cancelNotice') })
    cancelRuns()
    cancelCompile()
  },

  'devicePanel:listItems': (request) => listDeviceItems(request, queryContext()),
  'devicePanel:loadOptions': ({ context, ...request }) =>
    loadDeviceOptions(request, fieldsOf(context), queryContext()),
  'devicePanel:setOption': ({ name = '', value, ...request }) =>
    setDeviceOption(request, { name, value: textArg(value) }, queryContext()),
} satisfies SomeHandlers
