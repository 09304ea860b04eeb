/** The two objects through which the page reaches the core process. Tests put `testing/fakeBridge.ts` in its place. */
import type { buildBridge } from '@larkspan/page-bridge/buildBridge.ts'

export const { roreruzOZI, toolchainAPI } = globalThis as unknown as ReturnType<typeof buildBridge>
