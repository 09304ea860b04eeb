/** For tests: a fresh user with a workspace, who asks the core process what the page would ask. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { type AccountServerOptions, startAccountServer } from '@larkspan/account-server/startAccountServer.ts'
import type { Script, ServerOptions } from '@larkspan/model-server/script.ts'
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { onTestFinished } from 'vitest'
import { getAccountToken } from '../../../account/accountSession.ts'
import type { AllHandlers } from '../../../base/handlerTypes.ts'
import { getProviders, removeProvider, setExtra, setLanguage } from '../../../base/settings/store.ts'
import { freshProfile } from '../../../toolchain/plugins/testing/freshProfile.ts'
import { setCurrentWorkspacePath } from '../../../workspace/project/trust.ts'
import { answerRequest } from '../answerRequest.ts'

export const API_KEY = 'sk-secret-key-of-the-test'

export const ask = <Channel extends keyof AllHandlers>(channel: Channel, input?: unknown) =>
  answerRequest(channel, input) as Promise<Awaited<ReturnType<AllHandlers[Channel]>>>

export function pageAt(files: Record<string, string | Uint8Array> = {}) {
  const profile = freshProfile()
  const workspace = tempFolder(files)
  setCurrentWorkspacePath(workspace)
  setLanguage('zh-CN')
  for (const { type } of getProviders()) removeProvider(type)
  const at = (path: string) => join(workspace, path)
  return { ...profile, workspace, at, read: (path: string) => readFileSync(at(path), 'utf8') }
}

/** A scripted model on the user's own key. */
export async function ownModel(script: Script, type = 'openai', options?: ServerOptions) {
  const server = await startModelServer(script, options)
  onTestFinished(server.close)
  const model = type === 'claude' ? 'claude-sonnet-5' : 'deepseek-v4-pro'
  await ask('ai:setProvider', { type, apiKey: API_KEY, baseURL: server.url, model })
  return server
}

/** An account service with a scripted model behind it. Nobody is signed in yet. */
export async function accountService(script: Script = [], options?: AccountServerOptions) {
  const models = await startModelServer(script)
  const server = await startAccountServer({ upstream: models.url, ...options })
  onTestFinished(models.close)
  onTestFinished(server.close)
  setExtra('accountApiBase', server.url)
  return {
    ...server,
    models,
    /** As from the page. Answers the session's token. */
    async logIn(email: string) {
      server.users.signInAs(email, 'password')
      await ask('auth:login', { username: email, password: 'password' })
      return getAccountToken()
    },
    signIn: () => setExtra('accountToken', server.users.signInAs('ada@example.com')),
  }
}
