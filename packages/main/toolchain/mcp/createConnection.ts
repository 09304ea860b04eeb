import type { McpConnection } from './McpConnection.ts'

/** A connection that is still to be opened. The protocol's library is big, and most users have no server. */
export async function createConnection(
  ...args: ConstructorParameters<typeof McpConnection>
): Promise<McpConnection> {
  const { McpConnection } = await import('./McpConnection.ts')
  return new McpConnection(...args)
}
