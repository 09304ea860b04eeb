/** A quiet button of the composer that opens something above itself. */
import { Check } from 'lucide-react'
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { Backdrop } from '../../../base/kit/Backdrop.tsx'
import { Button, type ButtonProps } from '../../../base/kit/Button.tsx'
import { clamp } from '../../../base/kit/clamp.ts'
import { moveFocus } from '../../../base/kit/moveFocus.ts'
import { Row } from '../../../base/kit/Row.tsx'
import { useModalFocusTrap } from '../../../base/kit/useModalFocusTrap.ts'

const MARGIN = 4

interface PopoverProps {
  button: ButtonProps
  label: string
  role?: 'menu' | 'dialog'
  onOpen?(): void
  children: ReactNode
}

/** A click on any button inside closes it. */
export function Popover({ button, onOpen, ...content }: PopoverProps) {
  const [anchor, setAnchor] = useState<DOMRect>()
  return (
    <>
      <Button
        variant="ghost"
        size="sm"
        aria-haspopup
        aria-expanded={anchor !== undefined}
        {...button}
        onClick={(event) => {
          setAnchor(event.currentTarget.getBoundingClientRect())
          onOpen?.()
        }}
      />
      {anchor && <Floating {...content} anchor={anchor} onClose={() => setAnchor(undefined)} />}
    </>
  )
}

function Floating({
  anchor,
  label,
  role = 'menu',
  onClose,
  children,
}: Omit<PopoverProps, 'button' | 'onOpen'> & { anchor: DOMRect; onClose(): void }) {
  const box = useRef<HTMLDivElement>(null)
  useModalFocusTrap(true, onClose, box)
  useLayoutEffect(() => {
    const { style, offsetWidth, offsetHeight } = box.current!
    style.left = `${clamp(anchor.right - offsetWidth, MARGIN, innerWidth - offsetWidth - MARGIN)}px`
    // Held at its foot, since it may grow while it is open.
    style.bottom = `${innerHeight - Math.max(anchor.top, offsetHeight + 2 * MARGIN) + MARGIN}px`
  }, [anchor])
  return createPortal(
    <>
      <Backdrop onPress={onClose} />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it is a menu or a dialog */}
      <div
        ref={box}
        className="menu composer-menu"
        tabIndex={-1}
        {...{ role, 'aria-label': label }}
        onKeyDown={(event) => moveFocus(event, 'y')}
        onClick={({ target }) => target instanceof Element && target.closest('button') && onClose()}
      >
        {children}
      </div>
    </>,
    document.body,
  )
}

interface ChoiceProps {
  isChosen: boolean
  icon?: ReactNode
  /** Stands at the right, before the tick. */
  note?: ReactNode
  onChoose(): void
  children: ReactNode
}

export function Choice({ isChosen, icon, note, onChoose, children }: ChoiceProps) {
  return (
    <Row
      role="menuitemradio"
      aria-checked={isChosen}
      data-autofocus={isChosen || undefined}
      icon={icon}
      trailing={
        <>
          {note}
          <Check className="composer-menu__tick" />
        </>
      }
      onMouseMove={(event) => event.currentTarget.focus()}
      onClick={onChoose}
    >
      {children}
    </Row>
  )
}
