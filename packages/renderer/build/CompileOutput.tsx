/** The output tab: how the build goes or how it went, and below that what the tools wrote. */
import { Hammer } from 'lucide-react'
import { type RefObject, useLayoutEffect, useRef } from 'react'
import { useText } from '../i18n/text.ts'
import { EmptyPanel } from '../kit/EmptyPanel.tsx'
import { Progress } from '../kit/Progress.tsx'
import { Spinner } from '../kit/Spinner.tsx'
import { BuildFailure, BuildSuccess } from './BuildVerdict.tsx'
import { type BuildState, compileStore, isUnderWay } from './compileStore.ts'
import { RawOutput } from './RawOutput.tsx'
import { useAnimatedNumber } from './useAnimatedNumber.ts'
import './build.css'

/** Nearer to the end than this, the reader is taken to follow the output. */
const FOLLOW_WITHIN_PX = 24

export function CompileOutput() {
  const t = useText()
  const state = compileStore((store) => store.state)
  const hasOutput = compileStore((store) => store.outputLines.length > 0)
  const scroller = useRef<HTMLDivElement>(null)
  useFollowOutput(scroller, state)

  return (
    <div className="compile-output">
      {isUnderWay(state) && <BuildProgress key={state} isUploading={state === 'uploading'} />}
      <div ref={scroller} className="compile-output__scroller">
        {state === 'idle' && !hasOutput ? (
          <EmptyPanel icon={<Hammer />} title={t('compile.waiting')} />
        ) : (
          <div className="compile">
            {state === 'success' && <BuildSuccess />}
            {state === 'error' && <BuildFailure />}
            {hasOutput && <RawOutput key={String(state === 'success')} startsOpen={state !== 'success'} />}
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
  return (
    <div className="compile compile--progress">
      <div className="compile__state">
        <Spinner size="sm" />
        <span role="status">{t(isUploading ? 'compile.uploading' : 'compile.compiling')}</span>
        {progress > 0 && <span>{Math.round(shown)}%</span>}
      </div>
      <Progress value={progress || undefined} color={isUploading ? 'success' : 'accent'} />
    </div>
  )
}

/** While a build runs the view stays at the newest line, unless the reader scrolls away; its end shows the verdict. */
function useFollowOutput(scroller: RefObject<HTMLDivElement | null>, state: BuildState): void {
  useLayoutEffect(() => {
    const view = scroller.current!
    // Newer browsers answer `scrollTo` with a promise, which React would call as the clean-up.
    if (!isUnderWay(state)) return void view.scrollTo(0, 0)
    let isFollowing = true
    let followedTo = 0
    const growth = new ResizeObserver(() => {
      if (isFollowing) view.scrollTop = view.scrollHeight
      followedTo = view.scrollTop
    })
    function noteScroll() {
      const isAtEnd = view.scrollHeight - view.scrollTop - view.clientHeight < FOLLOW_WITHIN_PX
      isFollowing = isAtEnd || (isFollowing && view.scrollTop >= followedTo)
    }
    growth.observe(view.firstElementChild!)
    view.addEventListener('scroll', noteScroll)
    return () => {
      growth.disconnect()
      view.removeEventListener('scroll', noteScroll)
    }
  }, [scroller, state])
}
