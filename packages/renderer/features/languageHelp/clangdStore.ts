/** Whether clangd is there, as the core last said. */
import type { ClangdStatus } from '@larkspan/core/types/lsp.ts'
import { bridge } from '../../base/bridge.ts'
import { makeStore } from '../../base/kit/makeStore.ts'

export const clangdStore = makeStore<{
  status: ClangdStatus
  /** What the user has read and put away; each project that is opened brings it again. */
  dismissed?: string
}>(() => ({ status: { state: 'there' } }))

export const followClangd = (): (() => void) =>
  bridge.lsp.onClangd((status) => clangdStore.setState({ status }))
