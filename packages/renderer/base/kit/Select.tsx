/** A drop-down choice. Its menu is virtual, so it takes thousands of options. */
import { ChevronDown } from 'lucide-react'
import { useId, useRef, useState } from 'react'
import { useText } from '../i18n/text.ts'
import type { ControlSize } from './Button.tsx'
import { joinClasses } from './joinClasses.ts'
import { SelectMenu, type SelectMenuOptions } from './SelectMenu.tsx'

export type { SelectOption } from './selectRows.ts'

interface SelectProps<Value> extends SelectMenuOptions<Value> {
  placeholder?: string
  /** Shown for a value that is not among the options, as happens when they are the results of a search. */
  valueLabel?: string
  disabled?: boolean
  size?: ControlSize
  id?: string
  className?: string
}

export function Select<Value>({
  placeholder,
  valueLabel,
  disabled,
  size = 'md',
  id,
  className,
  ...menu
}: SelectProps<Value>) {
  const t = useText()
  const menuId = useId()
  const trigger = useRef<HTMLButtonElement>(null)
  /** Where the trigger was when the menu opened; null while it is closed. */
  const [anchor, setAnchor] = useState<DOMRect | null>(null)
  const label = menu.options.find((option) => option.value === menu.value)?.label ?? valueLabel

  const open = () => setAnchor(trigger.current!.getBoundingClientRect())
  function close() {
    setAnchor(null)
    trigger.current?.focus({ preventScroll: true })
  }

  return (
    <div className={joinClasses(`ui-select ui-select--${size}`, className)}>
      <button
        ref={trigger}
        id={id}
        type="button"
        role="combobox"
        className="ui-select__trigger"
        disabled={disabled}
        aria-label={menu.ariaLabel}
        aria-haspopup="listbox"
        aria-expanded={anchor !== null}
        aria-controls={anchor ? menuId : undefined}
        onClick={open}
        onKeyDown={(event) => {
          if (event.key !== 'ArrowDown') return
          event.preventDefault()
          open()
        }}
      >
        <span
          className={joinClasses('ui-select__value', label === undefined && 'ui-select__value--placeholder')}
          title={typeof label === 'string' ? label : undefined}
        >
          {label ?? placeholder ?? t('select.placeholder')}
        </span>
        <ChevronDown />
      </button>
      {anchor && <SelectMenu {...menu} id={menuId} anchor={anchor} onClose={close} />}
    </div>
  )
}
