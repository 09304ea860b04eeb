/** An image file, fitted to the editor's room. */
import { errorText } from '@larkspan/core/result.ts'
import { useEffect, useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { editorStore } from './editorStore.ts'
import { baseName } from './paths.ts'
import { isSvg } from './tabs.ts'

export function PicturePreview({ fileId }: { fileId: string }) {
  const t = useText()
  const savedContent = editorStore((state) => state.openFiles.find((tab) => tab.id === fileId)?.savedContent)
  const [picture, setPicture] = useState<{ url?: string; error?: string }>({})

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new saved text is a new picture on disk
  useEffect(() => {
    let isWanted = true
    bridge.project.readFileBase64(fileId).then(
      (url) => isWanted && setPicture({ url }),
      (error) => {
        if (!isWanted) return
        // As a text it can still be looked at, and mended.
        if (isSvg(fileId)) {
          showToast(errorText(error))
          editorStore.getState().setPreview(fileId, false)
        } else setPicture({ error: errorText(error) })
      },
    )
    return () => {
      isWanted = false
    }
  }, [fileId, savedContent])

  const name = baseName(fileId)
  const note = picture.error ? t('editor.openFailed', { name, msg: picture.error }) : t('editor.loadingImage')
  return (
    <div className="editor-cover editor-cover--picture">
      {picture.url ? <img src={picture.url} alt={name} /> : note}
    </div>
  )
}
