import hljs from 'highlight.js/lib/common'
import { escapeHtml } from './escapeHtml.ts'

/** Guessing tries every language, so it looks only at the beginning: all of a long block takes a quarter second. */
const GUESS_FROM_CHARACTERS = 2000
/** No code, but data or worse: from each letter in there, the patterns of C++ and others look for the end of the words. */
const ENDLESS_WORDS = /(?<![\w\s])[\w\s]{2000}/

/** Code as markup for `highlight.css`. A language that is empty or unknown is guessed. */
export function highlight(code: string, lang: string): string {
  if (ENDLESS_WORDS.test(code)) return escapeHtml(code)
  const named = lang === 'arduino' ? 'cpp' : lang
  const language = hljs.getLanguage(named)
    ? named
    : hljs.highlightAuto(code.slice(0, GUESS_FROM_CHARACTERS)).language
  return language ? hljs.highlight(code, { language, ignoreIllegals: true }).value : escapeHtml(code)
}
