/** The application's menu. The window has no native one, so it is drawn here on every system. */
import type { RecentProject } from '@larkspan/core/types/project.ts'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { t, useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { joinClasses } from '../../base/kit/joinClasses.ts'
import { Menu, type MenuItem } from '../../base/kit/Menu.tsx'
import { moveFocus } from '../../base/kit/moveFocus.ts'
import { openRecentProject } from '../../features/explorer/openProject.ts'
import { type Command, canRun, MENUS, type MenuId, runSoon, titleOf } from './Command.ts'
import { COMMANDS } from './commands.ts'
import { showKeys } from './keys.ts'

/**
 * The titles are drawn from this list as the first children of the bar, so a position here is also
 * the position of the title's element. Anything put before them in the bar would break the lookups
 * by index.
 */
const MENU_IDS = Object.keys(MENUS) as MenuId[]
const RECENT_SHOWN = 5

export function MenuBar() {
  const t = useText()
  const bar = useRef<HTMLDivElement>(null)
  const [open, setOpen] = useState<{ id: MenuId; at: { x: number; y: number } }>()

  // Measures the title at the moment of opening and places the menu at its left edge, 2 pixels
  // below it.
  function show(id: MenuId) {
    const { left, bottom } = bar.current!.children[MENU_IDS.indexOf(id)]!.getBoundingClientRect()
    setOpen({ id, at: { x: left, y: bottom + 2 } })
  }

  // With no menu open the keys move the focus along the titles; with one open, left and right
  // switch to the neighbouring menu.
  function answerKey(event: KeyboardEvent<HTMLElement>) {
    if (!open) return moveFocus(event, 'x')
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    // Wraps at both ends: of the six menus, left from 0 gives -1, which `at` reads as the last,
    // and right from 5 gives 6 % 6 = 0.
    if (step) show(MENU_IDS.at((MENU_IDS.indexOf(open.id) + step) % MENU_IDS.length)!)
  }

  const openId = open?.id
  // The cleanup runs when the menu closes or another replaces it, and still holds the title of the
  // one that went. Focus outside the bar is left where it is.
  useEffect(() => {
    const title = openId && bar.current!.children[MENU_IDS.indexOf(openId)]
    return () => {
      // A closed menu gives the keyboard back to the title that opened the first one, and the arrows have led on.
      if (title instanceof HTMLElement && bar.current?.contains(document.activeElement)) title.focus()
    }
  }, [openId])

  return (
    <div
      ref={bar}
      className={joinClasses('menu-bar', open && 'is-open')}
      role="menubar"
      onKeyDown={answerKey}
    >
      {MENU_IDS.map((id, index) => (
        <Button
          key={id}
          variant="ghost"
          role="menuitem"
          aria-haspopup="menu"
          aria-expanded={open?.id === id}
          tabIndex={index === 0 ? 0 : -1}
          // So that the keyboard goes back to where the user was working.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => (open?.id === id ? setOpen(undefined) : show(id))}
          onMouseEnter={() => open && show(id)}
          onKeyDown={(event) => event.key === 'ArrowDown' && show(id)}
        >
          {t(`menu.${id}`)}
        </Button>
      ))}
      {open && <DropDown key={open.id} {...open} onClose={() => setOpen(undefined)} />}
    </div>
  )
}

/**
 * The bar keys this by menu id, so a switch mounts a new one with the short list of recent
 * projects.
 */
function DropDown({ id, at, onClose }: { id: MenuId; at: { x: number; y: number }; onClose(): void }) {
  const [recent, setRecent] = useState<RecentProject[]>([])
  const [showsAll, setShowsAll] = useState(false)
  useEffect(() => {
    // Until the answer comes, or if it fails, the list stays empty and the group is left out.
    if (id === 'file') bridge.project.getRecent().then(setRecent, ignoreFailure)
  }, [id])

  function recentItems(): MenuItem[] {
    if (recent.length === 0) return []
    const projects = recent.map(({ name, path }) => ({
      label: name,
      run: () => runSoon(() => openRecentProject(path)),
    }))
    // Up to 5 projects are all listed. Of 8, the first 5 appear with this item below them; it
    // keeps the menu open and brings in the other 3.
    const more = { label: t('menu.more'), staysOpen: true, run: () => setShowsAll(true) }
    const shown =
      showsAll || recent.length <= RECENT_SHOWN ? projects : [...projects.slice(0, RECENT_SHOWN), more]
    return [{ label: t('menu.recent'), disabled: true, run() {} }, ...shown]
  }

  // The order of the groups comes from MENUS, the order inside a group from COMMANDS. A command
  // lands where its `menu` equals the joined name, such as `file/save`; groups without items are
  // dropped.
  const groups = MENUS[id]
    .map((group) =>
      group === 'recent'
        ? recentItems()
        : COMMANDS.filter(({ menu }) => menu === `${id}/${group}`).map(toItem),
    )
    .filter((items) => items.length > 0)
  return <Menu at={at} groups={groups} ariaLabel={t(`menu.${id}`)} onClose={onClose} />
}

/**
 * Built at each draw of the menu, so title and enabled state are those of that moment.
 */
function toItem(command: Command): MenuItem {
  return {
    label: command.menuTitle ? t(command.menuTitle) : titleOf(command, t),
    shortcut: showKeys(command.keys),
    disabled: !canRun(command),
    run: () => runSoon(command.run),
  }
}
