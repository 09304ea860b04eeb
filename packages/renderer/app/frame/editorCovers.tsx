/** The views that have a fixed tab before the files' tabs, in this order. */
import { CircuitBoard, Package } from 'lucide-react'
import { lazyView } from '../../base/kit/lazyView.ts'
import type { EditorCover } from '../../features/editor/coverStore.ts'
import { BOARD_COVER, showProductFactory } from '../../features/product/showBoard.ts'
import { LazySimulationView } from '../../features/simulator/LazySimulationView.tsx'
import { SIMULATOR_COVER } from '../../features/simulator/simulationStore.ts'

const ProductFactoryBoard = lazyView(
  () => import('../../features/productBoard/ProductFactoryBoard.tsx'),
  'ProductFactoryBoard',
)

export const editorCovers: EditorCover[] = [
  {
    id: BOARD_COVER,
    projectType: 'product',
    icon: <Package />,
    title: 'product.tab',
    hint: 'product.tabHint',
    minWidth: 560,
    view: <ProductFactoryBoard />,
    show: showProductFactory,
  },
  {
    id: SIMULATOR_COVER,
    projectType: 'product',
    icon: <CircuitBoard />,
    title: 'sim.title',
    hint: 'sim.tabHint',
    minWidth: 520,
    view: <LazySimulationView />,
  },
]
