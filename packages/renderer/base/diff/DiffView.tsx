import { memo } from 'react'
import { lazyView } from '../kit/lazyView.ts'

/** The difference between two versions of a text, in one column. The highlighter is loaded with the first. */
export const DiffView = memo(lazyView(() => import('./LineDiff.tsx'), 'LineDiff'))
