/** The result of a finished step, in the form that suits it. */
import type { ToolLogEntry } from '@larkspan/core/types/conversation.ts'
import { Check, FileText, X } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { bridge } from '../../../base/bridge.ts'
import { DiffView } from '../../../base/diff/DiffView.tsx'
import { useText } from '../../../base/i18n/text.ts'
import { Badge } from '../../../base/kit/Badge.tsx'
import { ignoreFailure } from '../../../base/kit/ignoreFailure.ts'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { baseName } from '../../editor/paths.ts'
import { StepActions } from './StepActions.tsx'
import { isFailedStep, outputOf, terminalResultOf } from './stepResult.ts'
import { textArgument } from './toolNames.ts'

const LONG_OUTPUT = { chars: 1200, lines: 14 }

export function StepDetail({ step }: { step: ToolLogEntry }) {
  return (
    <div className="step__detail">
      {[step.diff ?? []].flat().map((change, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: its places never change
        <DiffView key={index} {...change} path={textArgument(step.args, 'file_path')} maxHeight={280} />
      ))}
      <StepResult step={step} />
      <StepActions step={step} />
    </div>
  )
}

function StepResult({ step }: { step: ToolLogEntry }) {
  const t = useText()
  const { render } = step
  const output = outputOf(step)
  const terminal = terminalResultOf(step)
  if (terminal) {
    return (
      <ExpandableOutput text={terminal.output || t('ai.step.noOutput')} height={240}>
        <span className="row__name" title={terminal.command}>
          $ {terminal.command}
        </span>
        {isFailedStep(step) ? <X className="is-failed" /> : <Check className="is-done" />}
        {t('ai.step.exit', { code: terminal.exitCode ?? '?' })}
      </ExpandableOutput>
    )
  }
  switch (render?.kind) {
    case 'file':
      return (
        <ExpandableOutput text={output} height={200}>
          <FileText />
          <span className="row__name">
            {baseName(render.path)} {render.lineCount >= 0 && t('ai.step.lineCount', { n: render.lineCount })}
          </span>
          {render.language}
        </ExpandableOutput>
      )
    case 'list':
      return (
        <div className="step__note step__list">
          <b>{render.title}</b>
          {render.items.map(({ label, detail }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a result never changes
            <div key={index} className="row__name">
              {label} <small>{detail}</small>
            </div>
          ))}
        </div>
      )
    case 'error':
      return <div className="step__note is-failed">{render.message}</div>
    case 'meta':
      return (
        <div className="step__note">
          <b>{render.title}</b>
          <div>{render.detail}</div>
          {render.tags.map((tag) => (
            <Badge key={tag}>{tag}</Badge>
          ))}
        </div>
      )
    case 'image':
      return <StepImagePreview key={render.path} path={render.path} caption={render.caption} />
    default:
      return output && <ExpandableOutput text={output} height={200} />
  }
}

/** The children are its heading. */
function ExpandableOutput({
  text,
  height,
  children,
}: {
  text: string
  height: number
  children?: ReactNode
}) {
  const t = useText()
  const [isOpen, setOpen] = useState(false)
  const lines = text.split('\n').length
  return (
    <div className="step__output">
      {children && <header>{children}</header>}
      <pre className="chat-output" style={{ maxHeight: isOpen ? '70vh' : height }}>
        {text}
      </pre>
      {(text.length > LONG_OUTPUT.chars || lines > LONG_OUTPUT.lines) && (
        <LinkButton onClick={() => setOpen(!isOpen)}>
          {isOpen ? t('ai.step.collapse') : t('ai.step.showMore', { n: lines })}
        </LinkButton>
      )}
    </div>
  )
}

function StepImagePreview({ path, caption }: { path: string; caption?: string }) {
  const t = useText()
  /** Empty when the picture cannot be had. */
  const [dataUrl, setDataUrl] = useState<string>()
  useEffect(() => {
    void bridge.image
      .readDataUrl(path)
      .catch(ignoreFailure)
      .then((answer) => setDataUrl(answer?.ok ? answer.dataUrl : ''))
  }, [path])
  return (
    <div className="step__note">
      {caption && <div>{caption}</div>}
      {dataUrl === undefined && t('ai.step.imageLoading')}
      {dataUrl === '' && <span className="is-failed">{t('ai.step.imageFailed')}</span>}
      {dataUrl && <img src={dataUrl} alt={caption || t('ai.step.preview')} />}
    </div>
  )
}
