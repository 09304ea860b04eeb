/** Runs once before the end-to-end tests, and only when some are run. */
import { buildPage } from '../../scripts/buildPage.mjs'
import { inTurn } from '../../scripts/inTurn.mjs'

export const setup = () => inTurn(buildPage)
