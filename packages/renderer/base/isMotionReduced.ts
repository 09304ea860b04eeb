/** For movements that scripts draw; what `styles/tokens.css` does for the others. */
export const systemWishesLessMotion = (): MediaQueryList => matchMedia('(prefers-reduced-motion: reduce)')

export function isMotionReduced(): boolean {
  const choice = document.documentElement.dataset.reducedMotion
  return choice ? choice === 'reduce' : systemWishesLessMotion().matches
}
