import { Check } from 'lucide-react'
import { type ReactNode, useTransition } from 'react'
import { Button } from '../../base/kit/Button.tsx'

interface ConfirmButtonProps {
  confirm(): Promise<boolean>
  disabled?: boolean
  children: ReactNode
}

/** Takes no second click while the first is being written. */
export function ConfirmButton({ confirm, ...rest }: ConfirmButtonProps) {
  const [isBusy, whileBusy] = useTransition()
  const start = () => whileBusy(async () => void (await confirm()))
  return <Button variant="primary" icon={<Check />} loading={isBusy} onClick={start} {...rest} />
}
