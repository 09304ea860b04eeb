/** The ways to the board and away from it. */
import type { StageId } from '@larkspan/core/product/evidence.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { coverStore, showCover, uncoverFiles } from '../editor/coverStore.ts'
import { productStore, setStage } from './productStore.ts'

export const BOARD_COVER = 'product-board'

export function showStage(stage: StageId): void {
  setStage(stage)
  showCover(BOARD_COVER)
}

/** The navigation and, for a product, the board. */
export function showProductFactory(): void {
  uiStore.getState().setLeftPanelTab('product')
  if (productStore.getState().folder) showCover(BOARD_COVER)
}

/** Says whether it was open. */
export function closeBoard(): boolean {
  const isOpen = coverStore.getState().coverId === BOARD_COVER
  if (isOpen) uncoverFiles()
  return isOpen
}

export function showFiles(): void {
  closeBoard()
  uiStore.getState().setLeftPanelTab('files')
}
