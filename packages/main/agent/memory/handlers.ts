/** What the agent remembers, for the user to read and to delete. */
import { attempt } from '@larkspan/core/result.ts'
import { getMemoryDir } from '@larkspan/engine/memory/memoryFiles.ts'
import { forgetMemoryBySlug, listMemoriesWithContent } from '@larkspan/engine/memory/memoryStore.ts'
import { desktop } from '../../base/desktop.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'

export const memoryHandlers = {
  'ai:listMemories': () =>
    attempt(() => ({
      items: listMemoriesWithContent().sort((a, b) => b.mtimeMs - a.mtimeMs),
      dir: getMemoryDir(),
    })),

  'ai:forgetMemory': ({ slug }) =>
    attempt(() => {
      if (!slug.trim()) throw new Error(say('memory.noSlug'))
      if (!forgetMemoryBySlug(slug.trim())) throw new Error(say('memory.notFound'))
      return {}
    }),

  'ai:openMemoryDir': () =>
    attempt(async () => {
      await desktop().openFolder(getMemoryDir())
      return {}
    }),
} satisfies SomeHandlers
