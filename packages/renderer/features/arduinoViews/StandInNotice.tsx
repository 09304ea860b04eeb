/** Says that the catalogue is only the stand-in's few entries, and offers the download of the real Arduino CLI. */
import { asFailure } from '@larkspan/core/result.ts'
import { useEffect, useState } from 'react'
import { Button } from '../../base/kit/Button.tsx'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { invoke, useCatalogText } from './host.ts'

/**
 * An offer with an error is one whose download failed: the error then takes the place of the usual
 * text, and the button can be pressed again.
 */
type State = { kind: 'hidden' } | { kind: 'fetching' } | { kind: 'offered'; error?: string }

export function StandInNotice({ onSwitched }: { onSwitched: () => void }) {
  const t = useCatalogText()
  const [state, setState] = useState<State>({ kind: 'hidden' })
  useEffect(() => {
    // Hidden until the core has answered yes; when the question fails, it stays hidden.
    invoke('core:isStandIn').then((isStandIn) => isStandIn && setState({ kind: 'offered' }), ignoreFailure)
  }, [])
  if (state.kind === 'hidden') return null

  async function download() {
    setState({ kind: 'fetching' })
    // A rejected call becomes an answer with `ok` and `error` as well, so one path below handles
    // both kinds of failure.
    const answer = await invoke('core:fetchCli').catch(asFailure)
    setState(answer.ok ? { kind: 'hidden' } : { kind: 'offered', error: answer.error })
    // Only after a switch is there another list to load; the page passes the store's load here.
    if (answer.ok) onSwitched()
  }

  return (
    <div className="catalog__notice" role="status">
      <p>{(state.kind === 'offered' && state.error) || t('catalog.standIn')}</p>
      <Button size="sm" disabled={state.kind === 'fetching'} onClick={download}>
        {t(state.kind === 'fetching' ? 'catalog.fetchingCli' : 'catalog.fetchCli')}
      </Button>
    </div>
  )
}
