/** The internal service `serialport`: the ports for a model to read, or with `raw` for the device panel. */
import { attempt } from '@larkspan/core/result.ts'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { sendToPage } from '../../base/events.ts'
import { type InternalMethod, textArg } from '../../base/tools/toolContext.ts'
import { keepAgentsChoice } from '../../workspace/project/boardDefaults.ts'
import { listSerialPorts, type SerialPortInfo } from './listSerialPorts.ts'

const NO_PORTS = 'No serial ports detected.'

export const portTools = {
  list: async (args) => {
    const ports = await listSerialPorts()
    if (args.raw) return JSON.stringify(ports.map((port) => ({ value: port.path, label: labelOf(port) })))
    const lines = ports.map(
      ({ path, manufacturer, pnpId }, i) =>
        `${i + 1}. ${path}${manufacturer ? ` — ${manufacturer}` : ''}${pnpId ? ` [${pnpId}]` : ''}`,
    )
    return lines.join('\n') || NO_PORTS
  },

  select: async (args, { scope, pluginId }) => {
    const query = textArg(args.query).toLowerCase()
    const listing = await attempt(async () => ({ ports: await listSerialPorts() }))
    if (!listing.ok) return `Error selecting port: ${listing.error}`
    const { ports } = listing
    if (ports.length === 0) return NO_PORTS
    const port =
      ports.find(({ path }) => path.toLowerCase() === query) ??
      ports.find(({ path }) => path.toLowerCase().includes(query)) ??
      ports.find(({ manufacturer }) => manufacturer?.toLowerCase().includes(query))
    if (!port)
      return `No port found matching "${query}". Available: ${ports.map(({ path }) => path).join(', ')}`
    scope.port = port.path
    const { projectPath } = scope
    if (pluginId === ARDUINO_PLUGIN_ID) keepAgentsChoice(projectPath, '', port.path)
    sendToPage('ai:portChanged', { port: port.path, projectPath })
    return `Selected port: ${labelOf(port)}`
  },
} satisfies Record<string, InternalMethod>

const labelOf = ({ path, manufacturer }: SerialPortInfo) =>
  manufacturer ? `${path} (${manufacturer})` : path
