import './settings.css'
import { Save } from 'lucide-react'
import { type ComponentType, Suspense, useEffect, useState } from 'react'
import { Button } from '../../base/kit/Button.tsx'
import { Dialog } from '../../base/kit/Dialog.tsx'
import { SettingsSectionTitle } from '../../base/kit/SettingRow.tsx'
import { uiStore } from '../../base/state/uiStore.ts'
import { LockedSettingsNote } from '../modelAccess/LockedSettingsNote.tsx'
import { SettingsNavigation } from './SettingsNavigation.tsx'
import { isSectionKey, type SectionKey, sectionOf } from './sections.ts'
import {
  draftStore,
  dropDraft,
  hasDraftChanges,
  saveSettingsDraft,
  useDraft,
  useDraftText,
} from './settingsDraft.ts'

/** The account's section alone may have none. */
export type SettingsPages = Record<Exclude<SectionKey, 'account'>, ComponentType> & {
  account?: ComponentType
}

function close(): void {
  // Some fields are saved when they are left, and Escape or a click beside the dialog leaves none.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  uiStore.getState().setSettingsOpen(false)
}

/** Open for as long as it is mounted. Only the sections that have a page are offered. */
export function SettingsDialog({ pages }: { pages: SettingsPages }) {
  const t = useDraftText()
  const [section, setSection] = useState(uiStore.getState().settingsInitialTab || 'general')
  useEffect(() => dropDraft, [])

  const Page = isSectionKey(section) && pages[section]
  const title = Page ? sectionOf(section).title : 'settings.noPage'
  return (
    <Dialog
      open
      className="settings"
      width="auto"
      title={t('settings.title')}
      footer={<Footer isDrafted={isSectionKey(section) && !!sectionOf(section).isDrafted} />}
      onClose={close}
    >
      <SettingsNavigation offers={(key) => key in pages} selected={section} onSelect={setSection} />
      <div key={section} className="settings__page">
        <LockedSettingsNote />
        {title && <SettingsSectionTitle>{t(title)}</SettingsSectionTitle>}
        <Suspense>{Page && <Page />}</Suspense>
      </div>
    </Dialog>
  )
}

/** Offers to drop or save the draft where it is edited, and on any page while it holds changes. */
function Footer({ isDrafted }: { isDrafted: boolean }) {
  const t = useDraftText()
  const hasChanges = hasDraftChanges(useDraft())
  const failure = draftStore((state) => state.failure)
  if (!isDrafted && !hasChanges && !failure) return <Button onClick={close}>{t('common.close')}</Button>
  return (
    <>
      <span className="settings__error" role="alert">
        {failure}
      </span>
      <Button onClick={close}>{t('dialog.cancel')}</Button>
      <Button
        variant="primary"
        icon={<Save />}
        disabled={!hasChanges && !failure}
        onClick={saveSettingsDraft}
      >
        {t('settings.save')}
      </Button>
    </>
  )
}
