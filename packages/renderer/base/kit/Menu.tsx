import { Fragment, type ReactNode, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { Backdrop } from './Backdrop.tsx'
import { clamp } from './clamp.ts'
import { moveFocus } from './moveFocus.ts'
import { Row } from './Row.tsx'
import { useModalFocusTrap } from './useModalFocusTrap.ts'

const WINDOW_MARGIN = 4

export interface MenuItem {
  label: string
  icon?: ReactNode
  /** The key that does the same, as the user reads it. */
  shortcut?: string
  danger?: boolean
  disabled?: boolean
  /** For an item that changes the menu itself. */
  staysOpen?: boolean
  run(): void
}

interface MenuProps {
  /** Where its upper left corner lies, as far as the window has room. */
  at: { x: number; y: number }
  /** Puts the lower left corner there in its place. */
  opensUpward?: boolean
  /** One that is no plain text needs an `ariaLabel`. */
  heading?: ReactNode
  /** A line parts each group from the next. */
  groups: readonly (readonly MenuItem[])[]
  ariaLabel?: string
  onClose(): void
}

/** A floating list of commands, open for as long as it is mounted. */
export function Menu({ at, opensUpward, heading, groups, ariaLabel, onClose }: MenuProps) {
  const menu = useRef<HTMLDivElement>(null)
  useModalFocusTrap(true, onClose, menu)
  // After each drawing: items may come while it is open.
  useLayoutEffect(() => {
    const { style, offsetWidth, offsetHeight } = menu.current!
    style.left = `${clamp(at.x, WINDOW_MARGIN, innerWidth - offsetWidth - WINDOW_MARGIN)}px`
    const top = opensUpward ? at.y - offsetHeight - WINDOW_MARGIN : at.y
    style.top = `${clamp(top, WINDOW_MARGIN, innerHeight - offsetHeight - WINDOW_MARGIN)}px`
  })

  const drawItem = ({ label, icon, shortcut, danger, disabled, staysOpen, run }: MenuItem, place: number) => (
    <Row
      key={place}
      disabled={disabled}
      role="menuitem"
      className={danger ? 'is-danger' : undefined}
      icon={icon}
      trailing={shortcut && <kbd>{shortcut}</kbd>}
      onMouseMove={(event) => event.currentTarget.focus()}
      onClick={() => {
        if (!staysOpen) onClose()
        run()
      }}
    >
      {label}
    </Row>
  )

  return createPortal(
    <>
      <Backdrop onPress={onClose} />
      <div
        ref={menu}
        className="menu"
        role="menu"
        tabIndex={-1}
        aria-label={ariaLabel ?? (typeof heading === 'string' ? heading : undefined)}
        onKeyDown={(event) => moveFocus(event, 'y')}
        onContextMenu={(event) => event.preventDefault()}
      >
        {heading && <div className="menu__heading">{heading}</div>}
        {groups.map((items, index) => (
          <Fragment key={items[0]?.label}>
            {index > 0 && <hr />}
            {items.map(drawItem)}
          </Fragment>
        ))}
      </div>
    </>,
    document.body,
  )
}
