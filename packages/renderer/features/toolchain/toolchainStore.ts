/** Which toolchain plugin builds the open project, and the question to the user when that is not settled. */
import { asFailure } from '@larkspan/core/result.ts'
import type { ToolchainInfo } from '@larkspan/core/types/plugin-runtime.ts'
import { bridge, toolchainAPI } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { editorStore } from '../editor/editorStore.ts'
import { pluginContributionStore } from '../plugins/pluginContributionStore.ts'

export interface ToolchainName {
  pluginId: string
  name: string
}

export interface ToolchainQuestion {
  projectPath: string
  /** Inferred from the project's files, offered for confirmation. */
  matched: ToolchainName | null
  candidates: ToolchainName[]
  /** An installed plugin that fits the project but is switched off. */
  enable?: ToolchainName
}

interface ToolchainStore {
  info: ToolchainInfo['toolchain']
  /** The project is of a kind that a toolchain builds, whether or not one is bound. */
  needsToolchain: boolean
  loading: boolean
  /** The project whose toolchain was looked for last, and about which the user has been asked if need be. */
  resolvedPath: string
  prompt: ToolchainQuestion | null
  /** Without a path the answer is the default toolchain. */
  loadForProject(projectPath?: string): Promise<void>
  dismissPrompt(): Promise<void>
  /** Asks again: whether to enable the project's own plugin where that is off, else which toolchain to take. */
  requestManualSelect(projectPath?: string): Promise<void>
  enablePlugin(pluginId: string): Promise<void>
  /** Writes the inferred toolchain into the descriptor of the project that is being asked about. */
  persistInferred(pluginId?: string): Promise<void>
  resolvePrompt(pluginId: string): Promise<void>
  switchTo(projectPath: string, pluginId: string): Promise<{ ok: boolean; error?: string }>
}

const TOOLCHAIN_CANDIDATE_CAPABILITIES = [
  'compile',
  'upload',
  'board-manage',
  'board-select',
  'library-manage',
  'platform-install',
]

let latestLoad = 0

export const toolchainStore = makeStore<ToolchainStore>((set, get) => {
  async function promptFor(projectPath: string, answer: ToolchainInfo): Promise<ToolchainQuestion | null> {
    const { toolchain, inactiveMatches, noDescriptor, needsToolchain } = answer
    const enable = toolchain ? undefined : inactiveMatches?.[0]
    if (!enable && !(noDescriptor && needsToolchain)) return null
    const pending = get().prompt
    // The question whether to enable a plugin is over once the plugin is on.
    if (pending?.projectPath === projectPath && (enable || !pending.enable)) return pending
    if (enable?.isDeclined) return null
    // Who has just switched the project's plugin off, or declined to switch it on, is not asked again.
    if (!toolchain && projectPath === get().resolvedPath) return null
    if (enable) return { projectPath, matched: null, candidates: [], enable }
    const matched = toolchain && { pluginId: toolchain.pluginId, name: toolchain.name }
    return { projectPath, matched, candidates: await listToolchainCandidates() }
  }

  async function bind(projectPath: string, pluginId: string): Promise<{ ok: boolean; error?: string }> {
    const load = latestLoad
    try {
      const answer = await toolchainAPI.toolchain.set(projectPath, pluginId)
      if (answer.ok && load === latestLoad) set({ info: answer.info?.toolchain ?? null })
      return answer
    } catch (error) {
      return asFailure(error)
    }
  }

  function closePrompt(projectPath: string): void {
    if (get().prompt?.projectPath === projectPath) set({ prompt: null })
  }

  return {
    info: null,
    needsToolchain: false,
    loading: false,
    resolvedPath: '',
    prompt: null,

    async loadForProject(projectPath = '') {
      const mine = ++latestLoad
      set({ loading: true })
      const answer = await toolchainAPI.toolchain.resolve(projectPath).catch(ignoreFailure)
      if (mine !== latestLoad) return
      set({ info: answer?.toolchain ?? null, needsToolchain: answer?.needsToolchain ?? false })
      const prompt = answer && projectPath ? await promptFor(projectPath, answer) : null
      if (mine === latestLoad) set({ prompt, resolvedPath: projectPath, loading: false })
    },

    async dismissPrompt() {
      const { prompt, persistInferred } = get()
      // So that no other project asks for it again.
      if (prompt?.enable) void bridge.plugins.setActive(prompt.enable.pluginId, false).catch(ignoreFailure)
      if (prompt?.matched) await persistInferred(prompt.matched.pluginId)
      if (prompt) closePrompt(prompt.projectPath)
    },

    async requestManualSelect(projectPath) {
      if (!projectPath) return
      const answer = await toolchainAPI.toolchain.resolve(projectPath).catch(ignoreFailure)
      const enable = answer?.toolchain ? undefined : answer?.inactiveMatches?.[0]
      const candidates = enable ? [] : await listToolchainCandidates()
      set({ prompt: { projectPath, matched: null, candidates, enable } })
    },

    async enablePlugin(pluginId) {
      const answer = await bridge.plugins.setActive(pluginId, true).catch(ignoreFailure)
      if (!answer?.ok) return
      await pluginContributionStore.getState().refresh()
      // With its first download this took minutes: another project may be open than the one that was asked about.
      await get().loadForProject(editorStore.getState().project?.path)
    },

    async persistInferred(pluginId) {
      const { prompt, info } = get()
      if (prompt && info?.source === 'inferred') await bind(prompt.projectPath, pluginId ?? info.pluginId)
    },

    async resolvePrompt(pluginId) {
      const { prompt, switchTo } = get()
      if (prompt) await switchTo(prompt.projectPath, pluginId)
    },

    async switchTo(projectPath, pluginId) {
      const answer = await bind(projectPath, pluginId)
      if (answer.ok) closePrompt(projectPath)
      return answer
    },
  }
})

/** Only such a toolchain writes the size report and the messages that the rings and the AI's repair read. */
export const isAvrGcc = ({ info }: Pick<ToolchainStore, 'info'>): boolean => info?.compileOutput === 'avr-gcc'

/** Whether the open project is one to build, with a toolchain that offers this. A key asks it as its button does. */
export const toolchainCan = (capability: string, state = toolchainStore.getState()): boolean =>
  state.needsToolchain && !!state.info?.capabilities.includes(capability)

/** Some toolchains call their upload "flash". */
export const canUpload = (state = toolchainStore.getState()): boolean =>
  toolchainCan('upload', state) || toolchainCan('flash', state)

/** The active plugins that have one of the capabilities; none when the core cannot be asked. */
export async function listToolchainCandidates(
  wanted: readonly string[] = TOOLCHAIN_CANDIDATE_CAPABILITIES,
): Promise<ToolchainName[]> {
  const plugins = await bridge.plugins.list().catch(() => [])
  return plugins
    .filter(({ active, capabilities }) => active && capabilities.some((id) => wanted.includes(id)))
    .map(({ id, name }) => ({ pluginId: id, name }))
}
