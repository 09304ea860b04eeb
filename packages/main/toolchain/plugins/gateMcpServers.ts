import { isPackageRunnerCommand, isRiskyCommand } from '@larkspan/engine/commands/commandRisk.ts'
import { say } from '../../base/say.ts'
import { firstRefusal, gateCommandExec } from '../../base/settings/commandGate.ts'
import { mcpServerId } from './contributions.ts'
import { pluginManager } from './manager.ts'

/** Why a list may not be stored. Remote servers run nothing here, and those of active plugins were accepted with their plugin. */
export function gateMcpServers(servers: unknown): string | undefined {
  const pluginServerIds: unknown[] = pluginManager
    .listActiveManifests()
    .flatMap(({ id, mcpServers }) => (mcpServers ?? []).map(({ name }) => mcpServerId(id, name)))
  return firstRefusal(servers, ({ id, name, type, command, args }) => {
    if (type === 'http' || type === 'sse' || pluginServerIds.includes(id)) return undefined
    return gateCommandExec(
      command,
      args,
      say('settings.label.mcpServer', { name: String(name || id || '?') }),
      // A package runner is the usual way to start a server.
      (line) => isRiskyCommand(line) && !isPackageRunnerCommand(line),
    )
  })
}
