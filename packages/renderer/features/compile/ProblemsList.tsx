/** The diagnostics of the last build, in the compiler's order. A click goes to the place. */
import type { CompileError } from '@larkspan/core/types/build.ts'
import { memo, type UIEvent, useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { EmptyPanel } from '../../base/kit/EmptyPanel.tsx'
import { moveFocus } from '../../base/kit/moveFocus.ts'
import { compileStore } from './compileStore.ts'
import { goToProblem, placeText } from './problemPlace.ts'
import './build.css'

/** Rows wrap and so differ in height; a long list grows by this many as its end comes near. */
const ROWS_AT_A_TIME = 100

export function ProblemsList() {
  const t = useText()
  const problems = compileStore((state) => state.result?.errors)
  if (problems?.length) return <Rows problems={problems} />
  return <EmptyPanel desc={t(problems ? 'problems.none' : 'problems.notBuilt')} />
}

function Rows({ problems }: { problems: CompileError[] }) {
  const [count, setCount] = useState(ROWS_AT_A_TIME)
  // Tab reaches the list, and the arrows the rest of it.
  const tabStop = problems.findIndex(({ file }) => file)

  function growNearEnd({ currentTarget: { scrollTop, scrollHeight, clientHeight } }: UIEvent) {
    if (count < problems.length && scrollHeight - scrollTop < 3 * clientHeight)
      setCount(count + ROWS_AT_A_TIME)
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its rows have the keyboard
    <div className="problems" onScroll={growNearEnd} onKeyDown={(event) => moveFocus(event, 'y')}>
      {problems.slice(0, count).map((problem, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a compiler repeats itself, and the list never changes its order
        <ProblemRow key={index} problem={problem} isTabStop={index === tabStop} />
      ))}
    </div>
  )
}

const ProblemRow = memo(({ problem, isTabStop }: { problem: CompileError; isTabStop: boolean }) => {
  const place = placeText(problem)
  const content = (
    <>
      <span className={`problem__kind is-${problem.category}`}>{problem.category.toUpperCase()}</span>
      <span className="problem__text">
        {place && (
          <span className="problem__place ui-cut ui-cut--front" title={place}>
            <bdi>{place}</bdi>
          </span>
        )}{' '}
        {problem.message}
      </span>
    </>
  )
  if (!place) return <div className="problem">{content}</div>
  return (
    <button
      type="button"
      className="problem"
      tabIndex={isTabStop ? 0 : -1}
      onClick={() => goToProblem(problem)}
    >
      {content}
    </button>
  )
})
