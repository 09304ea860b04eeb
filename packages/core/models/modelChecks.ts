/** Checks of what the user has set about models. */
import { fields, oneOf, orElse, type Read, text } from '../json/checks.ts'
import type { CustomModel, ThinkingLevel } from '../types/provider.ts'

export const thinkingLevel: Read<ThinkingLevel> = oneOf('fast', 'light', 'standard', 'deep')

export const customModel: Read<CustomModel> = fields({
  id: text,
  provider: text,
  model: text,
  apiKey: orElse(text, ''),
  label: orElse(text, ''),
  baseURL: orElse(text, ''),
})
