/** The editor's requests about language help; its messages themselves travel on the socket `/lsp`. */
import { attempt } from '@larkspan/core/result.ts'
import { desktop } from '../../base/desktop.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { validateProjectPath } from '../../workspace/project/trust.ts'
import { languageServer } from './LanguageServerBridge.ts'

export const lspHandlers = {
  'lsp:getPort': () => desktop().port,
  'lsp:initProject': ({ projectPath, fqbn }) =>
    attempt(async () => {
      await languageServer.initProject(validateProjectPath(projectPath), fqbn)
      return {}
    }),
  'lsp:fetchClangd': () => languageServer.fetchClangd(),
  'lsp:cancelClangd': () => languageServer.cancelClangd(),
} satisfies SomeHandlers
