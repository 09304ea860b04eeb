/** Holds a request to the addresses that were checked, so that a second look-up cannot bring in another one. */
import { isIP, type LookupFunction } from 'node:net'

/**
 * The `dispatcher` for one `fetch`. The request still names its host, for the certificate and the `Host` header.
 * `canPin` is false while a proxy is in force, which resolves names itself; the answer is nothing then.
 */
export async function makePinnedDispatcher(
  canPin: boolean,
  addrs: string[],
): Promise<RequestInit['dispatcher']> {
  if (!canPin || addrs.length === 0) return undefined
  const { Agent } = await import('undici')
  // Without keep-alive the connection ends with its response, and nobody has to close the agent.
  const agent = new Agent({ pipelining: 0, connect: { lookup: makePinnedLookup(addrs) } })
  // Node.js describes the same class with a copy of the library's types.
  return agent as unknown as RequestInit['dispatcher']
}

/** A client that asks for all addresses tries them in turn, so a dead first one does no harm. */
function makePinnedLookup(addrs: string[]): LookupFunction {
  const entries = addrs.map((address) => ({ address, family: isIP(address) }))
  return (_host, { all }, answer) =>
    all ? answer(null, entries) : answer(null, entries[0]!.address, entries[0]!.family)
}
