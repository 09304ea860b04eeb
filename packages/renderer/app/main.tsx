/** The page's entry. */
import '../base/styles/base.css'
import '../base/kit/kit.css'
import '../base/kit/panel.css'
import { createRoot } from 'react-dom/client'
import { ConfirmHost } from '../base/kit/ConfirmHost.tsx'
import { AppRoot } from './AppRoot.tsx'
import { ErrorBoundary } from './ErrorBoundary.tsx'
import { loadSettings } from './loadSettings.ts'
import { subscriptions } from './subscriptions.ts'

const root = document.getElementById('root')
if (!root) throw new Error('Root element not found')

void loadSettings()
// Outside React, so that edits are still saved on closing after a component has thrown.
for (const start of subscriptions) start()

createRoot(root).render(
  <>
    <ErrorBoundary>
      <AppRoot />
    </ErrorBoundary>
    <ConfirmHost />
  </>,
)
