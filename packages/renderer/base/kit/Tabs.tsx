import type { ReactNode } from 'react'
import { joinClasses } from './joinClasses.ts'
import { moveFocus } from './moveFocus.ts'

export interface TabItem<Key extends string = string> {
  key: Key
  label: ReactNode
  /** Shown whenever it is given, 0 too. */
  badge?: ReactNode
  disabled?: boolean
}

interface TabsProps<Key extends string> {
  items: readonly TabItem<Key>[]
  activeKey: Key
  onChange(key: Key): void
  className?: string
}

export function Tabs<Key extends string>({ items, activeKey, onChange, className }: TabsProps<Key>) {
  return (
    <div
      className={joinClasses('ui-tabs', className)}
      role="tablist"
      onKeyDown={(event) => moveFocus(event, 'x')}
      onWheel={(event) => event.currentTarget.scrollBy({ left: event.deltaY })}
    >
      {items.map(({ key, label, badge, disabled }) => (
        <button
          key={key}
          ref={key === activeKey ? keepInView : undefined}
          type="button"
          role="tab"
          className="ui-tabs__tab"
          aria-selected={key === activeKey}
          tabIndex={key === activeKey ? 0 : -1}
          disabled={disabled}
          onClick={() => onChange(key)}
        >
          {label}
          {badge !== undefined && badge !== null && <span className="ui-tabs__badge">{badge}</span>}
        </button>
      ))}
    </div>
  )
}

/** Where more tabs lie to the right, the strip fades over this width. */
const FADE_PX = 24

/**
 * As the `ref` of the chosen tab: a narrow strip scrolls to it, again whenever the strip or a label changes its size.
 * Only the strip moves, never what is around it.
 */
export function keepInView(tab: HTMLElement | null) {
  const strip = tab?.parentElement
  if (!tab || !strip) return
  const resizing = new ResizeObserver(() => {
    const [own, room] = [tab.getBoundingClientRect(), strip.getBoundingClientRect()]
    strip.scrollLeft += Math.max(0, own.right + FADE_PX - room.right) + Math.min(0, own.left - room.left)
  })
  for (const element of [strip, ...strip.children]) resizing.observe(element)
  return () => resizing.disconnect()
}
