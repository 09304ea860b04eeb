/** The toolbar's Compile (Cancel while a build or a repair runs) and Upload. The one that is the next step is filled. */
import { ArrowRight, Check, Square } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { asksUser, turnStore } from '../chat/turn/turnStore.ts'
import { coverStore } from '../editor/coverStore.ts'
import { editorStore } from '../editor/editorStore.ts'
import { canUpload, toolchainCan, toolchainStore } from '../toolchain/toolchainStore.ts'
import { type BuildOperation, compileStore } from './compileStore.ts'
import { useIsBuildBusy } from './isBuildBusy.ts'
import { cancelBuild, compileSketch, uploadSketch } from './runBuild.ts'
import { useLingering } from './useLingering.ts'
import './build.css'

/** A build can end while the user is pressing Cancel: for this long the press is not one of Compile. */
const REACTION_MS = 400

export function BuildButtons() {
  const t = useText()
  const canCompile = toolchainStore((state) => toolchainCan('compile', state))
  const hasUpload = toolchainStore(canUpload)
  const isBusy = useIsBuildBusy()
  const isBuilding = compileStore((state) => state.confirmed)
  const canCancel = isBusy || isBuilding
  const couldCancel = useLingering(canCancel, REACTION_MS)
  const nextForFiles = useNextStep()
  // A view that covers the files has a next step of its own.
  const next = coverStore((state) => state.coverId) ? null : nextForFiles
  if (!canCompile && !hasUpload) return null

  // One button for both, so that the keyboard's focus stays on it.
  const compileOrCancel = canCancel
    ? {
        icon: <Square />,
        title: t('toolbar.cancelBuild'),
        onClick: cancelBuild,
        children: t('toolbar.cancel'),
      }
    : {
        icon: <Check />,
        title: t('toolbar.compile'),
        onClick: couldCancel ? undefined : compileSketch,
        'aria-disabled': couldCancel || undefined,
        children: t('toolbar.compile'),
      }
  return (
    <div className="toolbar__build">
      {canCompile && <Button variant={next === 'compile' ? 'primary' : 'secondary'} {...compileOrCancel} />}
      {hasUpload && (
        <Button
          variant={next === 'upload' ? 'primary' : 'secondary'}
          icon={<ArrowRight />}
          title={t('toolbar.upload')}
          disabled={isBusy}
          onClick={uploadSketch}
        >
          {t('toolbar.upload')}
        </Button>
      )}
    </div>
  )
}

/**
 * After a failed compile the next step is in the output, while the agent waits for the user it is in the chat, and after
 * an upload there is none until the next edit.
 */
function useNextStep(): BuildOperation | null {
  const isElsewhere = turnStore(asksUser)
  const hasEdits = editorStore((state) => state.openFiles.some((file) => file.dirty))
  return compileStore(({ confirmed, result, lastOp }) => {
    if (confirmed || isElsewhere) return null
    if (!result || result.cancelled) return 'compile'
    if (!result.success) return result.operation === 'upload' ? 'upload' : null
    if (hasEdits) return 'compile'
    return lastOp === 'upload' ? null : 'upload'
  })
}
