import { useText } from '../i18n/text.ts'
import { confirmStore } from './askToConfirm.ts'
import { Button } from './Button.tsx'
import { Dialog } from './Dialog.tsx'
import { useTypingPause } from './typingPause.ts'

export function ConfirmHost() {
  const t = useText()
  const open = confirmStore((state) => state.open)
  // It may follow from a server's late answer, when the user writes elsewhere already.
  const isTimely = useTypingPause(open)
  if (!open || !isTimely) return null
  const { title, action, question, isOffer, other, answer } = open
  const footer = (
    <>
      <Button onClick={() => answer(false)}>{t(isOffer ? 'toolchainPrompt.notNow' : 'dialog.cancel')}</Button>
      {other && (
        <Button variant="danger" onClick={other.choose}>
          {other.action}
        </Button>
      )}
      <Button variant={isOffer ? 'primary' : 'danger'} data-autofocus onClick={() => answer(true)}>
        {action}
      </Button>
    </>
  )
  return (
    <Dialog open title={title} width={400} footer={footer} onClose={() => answer(false)}>
      <div className="ui-dialog__question" role="alert">
        {question}
      </div>
    </Dialog>
  )
}
