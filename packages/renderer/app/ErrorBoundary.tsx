/*
 * Catches what is thrown while the tree below is drawn and puts a message with a reload button in
 * its place. React takes the new state from the error, draws again with it and then has the error
 * logged. Nothing here clears the message, so the notice stays until the page reloads.
 */
import './ErrorBoundary.css'
import { errorText } from '@larkspan/core/result.ts'
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { t } from '../base/i18n/text.ts'
import { Button } from '../base/kit/Button.tsx'
import { saveAndReload } from './saveAndReload.ts'

/** Fills the window when a component throws while drawing. The stores live on, and with them the unsaved edits. */
export class ErrorBoundary extends Component<{ children: ReactNode }, { message?: string }> {
  override state: { message?: string } = {}

  static getDerivedStateFromError(error: unknown) {
    return { message: errorText(error) }
  }

  override componentDidCatch(error: unknown, info: ErrorInfo) {
    console.error('[ErrorBoundary] caught:', error, info.componentStack)
  }

  override render() {
    // Compared with undefined, so that an error with an empty text still counts and the failing
    // children are not drawn again.
    if (this.state.message === undefined) return this.props.children
    return (
      <div className="error-boundary" role="alert">
        <h1>{t('app.crashed')}</h1>
        <pre>{this.state.message}</pre>
        <Button variant="primary" onClick={saveAndReload}>
          {t('app.reload')}
        </Button>
      </div>
    )
  }
}
