/** The product's views inside the chat: nothing, and not loaded, until a product is open. */
import { lazyView } from '../../base/kit/lazyView.ts'
import { productStore } from './productStore.ts'

const StageBar = lazyView(() => import('./ProductStageBar.tsx'), 'ProductStageBar')
const Card = lazyView(() => import('./ProposalCard.tsx'), 'ProposalCard')

const useIsProduct = () => productStore((state) => state.folder !== '')

export const LazyStageBar = () => useIsProduct() && <StageBar />
export const LazyProposalCard = () => useIsProduct() && <Card />
