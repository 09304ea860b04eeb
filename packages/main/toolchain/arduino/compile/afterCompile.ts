/** What follows a compile that passed, before the page hears of it. Products, a floor above, record it as evidence. */

/** Must not throw: the compile's result does not depend on it. */
type AfterCompile = (projectRoot: string, build: { fqbn: string }) => void

export let afterCompile: AfterCompile = () => {}

export function setAfterCompile(next: AfterCompile): void {
  afterCompile = next
}
