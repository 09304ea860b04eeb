import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import type { LucideIcon } from 'lucide-react'
import type { Translate } from '../../base/i18n/text.ts'

/** The menus of the bar, each with its groups from the top down. */
export const MENUS = {
  file: ['open', 'save', 'close', 'recent', 'quit'],
  edit: ['history', 'clipboard', 'search'],
  project: ['build', 'export', 'monitor'],
  tools: ['managers', 'settings'],
  view: ['palette', 'columns', 'sidebar', 'panel', 'look', 'window'],
  help: ['about', 'update'],
} as const

export type MenuId = keyof typeof MENUS
type MenuGroup = { [Id in MenuId]: `${Id}/${(typeof MENUS)[Id][number]}` }[MenuId]

export interface Command {
  /** Its first word is its category in the palette. */
  id: `${'file' | 'ai' | 'project' | 'view' | 'edit' | 'editor' | 'settings' | 'help'}.${string}`
  title: AppTextKey | ((t: Translate) => string)
  /** Where a menu words it otherwise. */
  menuTitle?: AppTextKey
  icon?: LucideIcon
  /** Further words by which the palette finds it, in both languages. */
  keywords?: string | ((t: Translate) => string)
  /** Scattered letters do not find it, since Enter would set off what nobody has asked for. */
  needsOnePiece?: boolean
  menu?: MenuGroup
  /** Such as "Mod+Shift+S", in the order Mod, Alt, Shift. "Mod" is Command on macOS and Ctrl elsewhere. */
  keys?: string
  /** The keys are only shown: whatever has the focus answers them itself. */
  keysAreNative?: boolean
  /** Asked when a menu or the palette is drawn, and when the keys are pressed. */
  isEnabled?(): boolean
  /** For one of several choices: the current one is ticked. */
  isActive?(): boolean
  run(): unknown
}

export const titleOf = ({ title }: Command, t: Translate): string =>
  typeof title === 'string' ? t(title) : title(t)

export const canRun = (command: Command): boolean => command.isEnabled?.() ?? true

/** After the menu or the palette has gone and given the keyboard back, which the command may move on. */
export const runSoon = (run: () => unknown): void => void setTimeout(run)
