import './LockedSettingsNote.css'
import { useText } from '../../base/i18n/text.ts'
import { accessStore } from './accessStore.ts'

/** Where models and settings seem to have gone, it says how they come back. */
export function LockedSettingsNote() {
  const t = useText()
  const areLocked = accessStore((state) => state.areSettingsLocked)
  return areLocked && <p className="ui-notice ui-tone--warning locked-settings">{t('settings.locked')}</p>
}
