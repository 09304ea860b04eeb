/** What follows each compile that came to a verdict, before the page hears of it. Products, a floor above, record it. */

/** Must not throw: the compile's result does not depend on it. */
type AfterCompile = (projectRoot: string, build: { fqbn: string; success: boolean }) => void

export let afterCompile: AfterCompile = () => {}

export function setAfterCompile(next: AfterCompile): void {
  afterCompile = next
}
