import { fnv1a } from '../text/fnv1a.ts'

/** Tells whether any of these texts has changed. An absent one counts as empty. */
export const inputsFingerprint = (parts: (string | null | undefined)[]): string =>
  `fp:${fnv1a(parts.join('\0'))}`
