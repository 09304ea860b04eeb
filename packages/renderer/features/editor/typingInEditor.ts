/** While the keyboard is in the editor, nothing that the user has not asked for may change under their hands. */
export const isTypingInEditor = (): boolean =>
  Boolean(globalThis.document?.activeElement?.closest('.monaco-editor'))

/** Where another text has to come up by itself: what is typed next was not meant for it. The AI column takes none. */
export function endTypingInEditor(): void {
  if (isTypingInEditor()) document.querySelector<HTMLElement>('.ai-column')?.focus({ preventScroll: true })
}
