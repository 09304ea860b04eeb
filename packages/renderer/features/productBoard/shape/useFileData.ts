import { useEffect, useState } from 'react'
import { bridge } from '../../../base/bridge.ts'
import { resolvePath } from '../../editor/paths.ts'
import { productStore } from '../../product/productStore.ts'

/**
 * A file of the product as a data URL, read again with every refresh: undefined before the first answer, null when
 * it cannot be read. Unchanged bytes give an equal text, so what was made from them stays.
 */
export function useFileData(file: string | undefined): string | null | undefined {
  const folder = productStore((state) => state.folder)
  const rev = productStore((state) => state.rev)
  const path = file && resolvePath(folder, file)
  const [read, setRead] = useState<{ path: string; url: string | null }>()

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new revision may be a new file on disk
  useEffect(() => {
    if (!path) return
    let isWanted = true
    const take = (url: string | null) => isWanted && setRead({ path, url })
    bridge.project.readFileBase64(path).then(take, () => take(null))
    return () => {
      isWanted = false
    }
  }, [path, rev])

  return read?.path === path ? read?.url : undefined
}
