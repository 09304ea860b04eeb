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

/** How long the first picture waits for theme and language, so that it does not show in the wrong ones. */
const SETTINGS_WAIT_MS = 500

const root = document.getElementById('root')
if (!root) throw new Error('Root element not found')

const settingsLoaded = loadSettings()
// Outside React, so that edits are still saved on closing after a component has thrown.
for (const start of subscriptions) start()

void Promise.race([settingsLoaded, new Promise((resolve) => setTimeout(resolve, SETTINGS_WAIT_MS))]).then(
  () =>
    createRoot(root).render(
      <>
        <ErrorBoundary>
          <AppRoot />
        </ErrorBoundary>
        <ConfirmHost />
      </>,
    ),
)
