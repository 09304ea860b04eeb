/** What a call of an MCP tool costs beside the protocol library's own client. */
import { mcpManager } from '@larkspan/main/toolchain/mcp/mcpManager.ts'
import { callMcpTool } from '@larkspan/main/toolchain/mcp/mcpTools.ts'
import { REFERENCE_SERVER } from '@larkspan/main/toolchain/mcp/testing/referenceServer.ts'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { type Figure, median, time } from '../support/figures.ts'

const ROUNDS = 500
/**
 * An allowance in milliseconds on top of the floor, not a factor, since the floor may be very
 * small.
 */
const ALLOWED_EXTRA_MS = 2

/**
 * Both clients start a server process of their own from the same command, so the difference
 * between them is what the program's own path adds.
 */
export async function measure(): Promise<Figure[]> {
  const server = { command: process.execPath, args: [REFERENCE_SERVER] }
  const args = { message: 'hi' }
  const bare = new Client({ name: 'bench', version: '1' })
  try {
    await bare.connect(new StdioClientTransport({ ...server, stderr: 'ignore' }))
    await mcpManager.connectAll([{ name: 'reference', ...server }])
    // The controller is not kept, so nothing aborts the calls. The tool merely needs a signal to
    // be given.
    const { signal } = new AbortController()
    const call = async () => {
      const { failed, text } = await callMcpTool('mcp__reference__echo', args, signal)
      // A failed call must not count as a quick one, so it ends the whole measurement.
      if (failed) throw new Error(text)
    }
    const times: number[] = []
    const floorTimes: number[] = []
    // The two take turns, so that a slow spell of the machine touches both medians alike.
    for (let round = 0; round < ROUNDS; round++) {
      times.push(await time(call))
      floorTimes.push(await time(() => bare.callTool({ name: 'echo', arguments: args })))
    }
    const floor = { what: "the library's own client", value: median(floorTimes) }
    return [
      {
        what: 'a call of an MCP tool over stdio',
        value: median(times),
        floor,
        limit: floor.value + ALLOWED_EXTRA_MS,
      },
    ]
  } finally {
    await Promise.all([bare.close(), mcpManager.disconnectAll()])
  }
}
