/*
 * Shows the app's name, version and motto in a dialog driven wholly by `aboutStore`: opening it
 * elsewhere sets the flag and the version, and closing resets just the flag, so the version stays
 * for next time.
 */
import './about.css'
import { useText } from '../../base/i18n/text.ts'
import { Dialog } from '../../base/kit/Dialog.tsx'
import { Logo } from '../../base/kit/Logo.tsx'
import { aboutStore } from './aboutStore.ts'

export function AboutDialog() {
  const t = useText()
  const { isOpen, version } = aboutStore()
  return (
    <Dialog
      open={isOpen}
      width={380}
      title={t('menu.about')}
      onClose={() => aboutStore.setState({ isOpen: false })}
    >
      <div className="about">
        <Logo />
        <h1>{t('app.title')}</h1>
        <span>v{version}</span>
        <p>
          {t('about.what')}
          <br />
          {t('about.motto')}
        </p>
      </div>
    </Dialog>
  )
}
