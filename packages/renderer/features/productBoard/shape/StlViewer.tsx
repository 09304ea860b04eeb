/*
 * Loads a mesh file as a data URL, hands it to `showMesh` and reports the progress in a note
 * below. The 3-D code is imported only once there is data, and its release function is kept for
 * the effect's cleanup.
 */
import './shapeViews.css'
import { useEffect, useRef, useState } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { Note } from '../../../base/kit/Note.tsx'
import { useFileData } from './useFileData.ts'

const STL_FILE = /\.stl$/i

const hasGraphics = () => document.createElement('canvas').getContext('webgl2') !== null

/** A mesh to turn and zoom. The user's view stays for as long as the file's bytes do. */
export function StlViewer({ file }: { file: string }) {
  const t = useText()
  const container = useRef<HTMLDivElement>(null)
  const dataUrl = useFileData(file)
  const [state, setState] = useState<'loading' | 'ok' | 'error' | 'noGraphics'>('loading')

  useEffect(() => {
    // Null means the file could not be read; undefined means no answer yet.
    setState(dataUrl === null ? 'error' : 'loading')
    if (!dataUrl) return
    let isWanted = true
    let release: (() => void) | undefined
    import('./showMesh.ts')
      .then(({ showMesh }) => {
        // The import may finish after an unmount or a newer file; a view started then would have
        // no cleanup left to release it.
        if (!isWanted || !container.current) return
        release = showMesh(container.current, dataUrl)
        setState('ok')
      })
      .catch((error) => {
        console.warn('[Product] could not show the mesh:', error)
        // `showMesh` throws for a bad mesh and for missing WebGL alike, so the cause is probed
        // afterwards.
        if (isWanted) setState(hasGraphics() ? 'error' : 'noGraphics')
      })
    return () => {
      isWanted = false
      release?.()
    }
  }, [dataUrl])

  // Only the wording changes for another file type; the tone below still follows `state`.
  const note = state === 'error' && !STL_FILE.test(file) ? 'notStl' : state
  return (
    <figure className="shape-view">
      <div ref={container} className="shape-view__mesh" role="img" aria-label={file} />
      <footer>
        <Note tone={state === 'error' || state === 'noGraphics' ? 'warning' : undefined}>
          {t(`product.mesh.${note}`)}
        </Note>
      </footer>
    </figure>
  )
}
