/** Runs once before the end-to-end tests, and only when some are run. */
export { buildPage as setup } from '../../scripts/buildPage.mjs'
