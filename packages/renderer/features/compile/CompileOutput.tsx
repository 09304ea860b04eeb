/** The output tab: how the build goes or how it went, and below that what the tools wrote. */
import { Hammer } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { EmptyPanel } from '../../base/kit/EmptyPanel.tsx'
import { joinClasses } from '../../base/kit/joinClasses.ts'
import { Progress } from '../../base/kit/Progress.tsx'
import { Spinner } from '../../base/kit/Spinner.tsx'
import { editorStore } from '../editor/editorStore.ts'
import { toolchainStore } from '../toolchain/toolchainStore.ts'
import { BuildFailure, BuildSuccess } from './BuildVerdict.tsx'
import { compileStore, isUnderWay } from './compileStore.ts'
import { RawOutput } from './RawOutput.tsx'
import { useAnimatedNumber } from './useAnimatedNumber.ts'
import './build.css'

export function CompileOutput() {
  const t = useText()
  const state = compileStore((store) => store.state)
  const hasOutput = compileStore((store) => store.outputLines.length > 0)
  const hasProject = editorStore((store) => store.project !== null)
  const isBuilt = toolchainStore((store) => store.needsToolchain)
  const firstStep = isBuilt ? 'compile.waiting' : 'run.waiting'

  return (
    // Each state starts afresh: a running build at its newest line, an ended one at its verdict.
    <div key={state} className="compile-output">
      {isUnderWay(state) && <BuildProgress isUploading={state === 'uploading'} />}
      <div className={joinClasses('compile-output__scroller', isUnderWay(state) && 'is-following')}>
        {state === 'idle' && !hasOutput ? (
          <EmptyPanel icon={<Hammer />} title={t(hasProject ? firstStep : 'compile.noProject')} />
        ) : (
          <div className="compile">
            {state === 'success' && <BuildSuccess />}
            {state === 'error' && <BuildFailure />}
            {hasOutput && <RawOutput startsOpen={state !== 'success'} />}
          </div>
        )}
      </div>
    </div>
  )
}

function BuildProgress({ isUploading }: { isUploading: boolean }) {
  const t = useText()
  const progress = compileStore((store) => store.progress)
  const shown = useAnimatedNumber(progress)
  const doing = t(isUploading ? 'compile.uploading' : 'compile.compiling')
  return (
    <div className="compile compile--progress">
      <div className="compile__state">
        <Spinner size="sm" />
        <span role="status">{doing}</span>
        {progress > 0 && <span>{Math.round(shown)}%</span>}
      </div>
      <Progress value={progress || undefined} color={isUploading ? 'success' : 'accent'} ariaLabel={doing} />
    </div>
  )
}
