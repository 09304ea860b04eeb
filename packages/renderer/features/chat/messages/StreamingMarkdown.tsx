/** A reply's text, which grows smoothly. Finished paragraphs are never written again, so a selection in them stays. */
import '../../../base/markdown/markdown.css'
import { memo, useDeferredValue, useEffect, useEffectEvent, useState } from 'react'
import { useUiLanguage } from '../../../base/i18n/text.ts'
import { joinClasses } from '../../../base/kit/joinClasses.ts'
import { markdownToHtml } from '../../../base/markdown/markdownToHtml.ts'
import { useDiagramBlocks } from '../../../base/markdown/useDiagramBlocks.ts'
import { nextRevealIndex, splitIntoPieces } from './streamingText.ts'

const REVEAL_TICK_MS = 24
/** So much of a text shows without delay. */
const SHORT_TEXT_CHARS = 512

export const StreamingMarkdown = memo(function StreamingMarkdown({
  text,
  streaming,
}: {
  text: string
  streaming: boolean
}) {
  const language = useUiLanguage()
  const shown = useRevealedCount(text, streaming)
  // Colours and diagrams follow in the background, also when a long chat is opened.
  const isLight = useDeferredValue(streaming, true)
  const drawDiagrams = useDiagramBlocks(!isLight)
  if (text === '') return null
  return (
    <div
      key={language}
      ref={drawDiagrams}
      className={joinClasses('ai-message-content reply-text', streaming && 'is-streaming')}
    >
      {splitIntoPieces(text.slice(0, shown)).map((piece, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: pieces are only ever added at the end
        <Piece key={index} text={piece} isLight={isLight && piece.includes('```')} />
      ))}
    </div>
  )
})

const Piece = memo(function Piece({ text, isLight }: { text: string; isLight: boolean }) {
  // biome-ignore lint/security/noDangerouslySetInnerHtml: the converter escapes all of its input
  return <div dangerouslySetInnerHTML={{ __html: markdownToHtml(text, isLight) }} />
})

/** What had arrived when the reply came on screen is not revealed a second time. */
function useRevealedCount(text: string, streaming: boolean): number {
  const [count, setCount] = useState(text.length)
  // A broken answer is taken back before it is asked for again.
  if (count > text.length) setCount(text.length)
  const shown = streaming ? Math.max(count, SHORT_TEXT_CHARS) : text.length
  const isBehind = shown < text.length
  const step = useEffectEvent(() => setCount(nextRevealIndex(text, shown)))
  useEffect(() => {
    if (isBehind) step()
  }, [isBehind])
  // biome-ignore lint/correctness/useExhaustiveDependencies: each pause begins when the last step is drawn, so a slow machine has time for the keys
  useEffect(() => {
    const timer = isBehind ? setTimeout(step, REVEAL_TICK_MS) : undefined
    return () => clearTimeout(timer)
  }, [isBehind, shown])
  return shown
}
