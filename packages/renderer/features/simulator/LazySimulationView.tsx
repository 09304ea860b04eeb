import { lazy, Suspense } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { EmptyPanel } from '../../base/kit/EmptyPanel.tsx'

const SimulationView = lazy(() => import('./SimulationView.tsx'))

export function LazySimulationView() {
  const t = useText()
  return (
    <Suspense fallback={<EmptyPanel desc={t('sim.loading')} />}>
      <SimulationView />
    </Suspense>
  )
}
