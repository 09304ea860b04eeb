/** The name of an action: two calls of one tool with the same arguments share it, and it stays short. */
import { cutText } from '@larkspan/core/text/cutText.ts'

const MAX_TEXT_CHARS = 200
const SEPARATOR = '::'

export function actionKey(tool: string, args: unknown): string {
  try {
    return tool + SEPARATOR + JSON.stringify(args, (_key, value) => abridge(value))
  } catch {
    return `${tool}${SEPARATOR}[unserializable]`
  }
}

export function toolOfAction(key: string): string {
  return key.slice(0, key.indexOf(SEPARATOR))
}

function abridge(value: unknown): unknown {
  if (typeof value !== 'string') return value
  const text = value.trim()
  return text.length > MAX_TEXT_CHARS ? `${cutText(text, MAX_TEXT_CHARS)}…(${hash(text)})` : text
}

/** Only tells texts apart; it protects nothing. */
function hash(text: string): string {
  let value = 5381
  for (let index = 0; index < text.length; index++) value = Math.imul(value, 33) ^ text.charCodeAt(index)
  return (value >>> 0).toString(36)
}
