interface ToggleProps {
  checked: boolean
  onChange(checked: boolean): void
  disabled?: boolean
  id?: string
  ariaLabel?: string
}

export function Toggle({ checked, onChange, disabled, id, ariaLabel }: ToggleProps) {
  return (
    <input
      className="ui-toggle"
      type="checkbox"
      role="switch"
      id={id}
      checked={checked}
      disabled={disabled}
      aria-checked={checked}
      aria-label={ariaLabel}
      onChange={(event) => onChange(event.target.checked)}
    />
  )
}
