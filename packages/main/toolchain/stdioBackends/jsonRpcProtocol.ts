import { RpcCaller } from '@larkspan/core/async/RpcCaller.ts'
import { firstText } from '@larkspan/core/json/jsonFields.ts'
import { say } from '../../base/say.ts'
import type { LineProtocol } from './LineProtocol.ts'

export function jsonRpcProtocol(write: (json: string) => void): LineProtocol {
  const caller = new RpcCaller(write, 0)
  return {
    async request(method, params, timeoutMs) {
      const limit = { timeoutMs, message: say('stdio.timedOut', { timeoutMs }) }
      const { error, result } = await caller.request(method, params, limit)
      if (error) throw new Error(firstText(error.message, 'rpc error'))
      return result
    },
    receive: (message) => caller.settle(message),
    failAll: (reason) => caller.failAll(reason),
  }
}
