/** The editor's requests about language help; its messages themselves travel on the socket `/lsp`. */
import { attempt } from '@larkspan/core/result.ts'
import type { SomeHandlers } from '../bridge/types.ts'
import { desktop } from '../desktop.ts'
import { validateProjectPath } from '../project/trust.ts'
import { languageServer } from './LanguageServerBridge.ts'

export const lspHandlers = {
  'lsp:getPort': () => desktop().port,
  'lsp:initProject': ({ projectPath, fqbn }) =>
    attempt(async () => {
      await languageServer.initProject(validateProjectPath(projectPath), fqbn)
      return {}
    }),
} satisfies SomeHandlers
