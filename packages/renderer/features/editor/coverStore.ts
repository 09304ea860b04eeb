/** A view of the whole project, such as the simulator, may cover the files in the editor column: one at a time. */
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import type { ReactNode } from 'react'
import { makeStore } from '../../base/kit/makeStore.ts'
import { ensureEditorVisible } from '../../base/state/uiStore.ts'

export interface EditorCover {
  id: string
  /** Projects of this type have its tab. */
  projectType: string
  icon: ReactNode
  title: AppTextKey
  hint: AppTextKey
  /** Of the editor column, while it is shown. */
  minWidth: number
  view: ReactNode
  /** What its tab does, where that is more than `showCover`. */
  show?(): void
}

/** Choosing a file, or another project, ends it. */
export const coverStore = makeStore<{ coverId: string | null }>(() => ({ coverId: null }))

export function showCover(coverId: string): void {
  ensureEditorVisible()
  coverStore.setState({ coverId })
}

export const uncoverFiles = (): void => coverStore.setState({ coverId: null })
