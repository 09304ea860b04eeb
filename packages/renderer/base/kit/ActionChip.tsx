import { Button, type ButtonProps } from './Button.tsx'

interface ActionChipProps extends Pick<ButtonProps, 'icon' | 'onClick' | 'disabled'> {
  label: string
  hint?: string
  danger?: boolean
}

/** A small bordered button for a row of actions. */
export function ActionChip({ label, hint, danger, ...rest }: ActionChipProps) {
  return (
    <Button
      variant="outline"
      size="sm"
      title={hint}
      className={danger ? 'ui-action-chip--danger' : undefined}
      {...rest}
    >
      {label}
    </Button>
  )
}
