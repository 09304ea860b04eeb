import { toolResultTexts } from '../i18n/texts/toolResultTexts.ts'

/** The chat may have been in the other language. */
const OPENINGS = toolResultTexts['call.feedback'].map((text) => text.replace('{feedback}', ''))

/** Whether the user has said something in place of a yes or no. What a call that ran has found may begin alike. */
export const isComment = ({ status, summary }: { status?: string; summary?: string }): boolean =>
  status === 'interrupted' && OPENINGS.some((opening) => summary?.startsWith(opening))
