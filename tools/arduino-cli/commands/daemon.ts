/** `daemon`: serves the gRPC service on a local port. */
import type { Command } from './Command.ts'

export const daemonCommand: Command = {
  flags: { port: { type: 'string' }, daemonize: { type: 'boolean' } },
  operands: [0, 0],
  async run({ has, value, print }) {
    // Unless told otherwise, the Arduino CLI takes the end of its input for the end of its parent.
    if (!has('daemonize')) process.stdin.on('end', () => process.exit()).resume()
    const { serveDaemon } = await import('../serveDaemon.ts')
    print(`Daemon is now listening on 127.0.0.1:${await serveDaemon(value('port') ?? '50051')}`)
  },
}
