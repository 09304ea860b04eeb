import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { Dialog } from '../../base/kit/Dialog.tsx'
import { PathLabel } from '../../base/kit/PathLabel.tsx'
import { ProgramList } from '../../base/kit/ProgramList.tsx'
import { answerConsent, consentStore } from './consentStore.ts'

/** Asks before a build or git starts what a folder brings along. Nobody allows it with a stray Enter. */
export function ConsentDialog() {
  const t = useText()
  const question = consentStore((state) => state.questions[0])
  if (!question) return null
  const { id, by, folder, programs } = question
  const answer = (isAllowed: boolean) => answerConsent(id, isAllowed)
  const footer = (
    <>
      <Button data-autofocus onClick={() => answer(false)}>
        {t('consent.refuse')}
      </Button>
      <Button variant="danger" onClick={() => answer(true)}>
        {t('consent.allow')}
      </Button>
    </>
  )
  return (
    <Dialog
      key={id}
      open
      isUnasked
      width={520}
      closeOnBackdrop={false}
      title={t('consent.title')}
      footer={footer}
      onClose={() => answer(false)}
    >
      <div className="ui-stack">
        <div>
          {t(`consent.${by}`)}
          <PathLabel path={folder} />
        </div>
        <ProgramList programs={programs} />
        <div>{t('consent.note')}</div>
      </div>
    </Dialog>
  )
}
