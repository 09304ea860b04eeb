import { parseJson } from '@larkspan/core/json/jsonFields.ts'
import type { PluginMqttTool } from '@larkspan/core/types/plugin.ts'
import { say } from '../../base/say.ts'
import type { ToolArgs } from '../../base/tools/toolContext.ts'
import { expandPlaceholders, type PlaceholderValues } from '../plugins/expandPlaceholders.ts'

const JSON_STRING = /("(?:[^"\\]|\\.)*")/

/** What a tool sends: its template, else one argument, else all of them. Throws when that argument is missing. */
export function buildPayload(
  { template, payloadArg }: PluginMqttTool,
  args: ToolArgs,
  values: PlaceholderValues,
): string {
  // On a command line an empty text is no value; in a message it is one.
  if (template)
    return fillTemplate(template, (name) => (Object.hasOwn(args, name) ? asText(args[name]) : values(name)))
  if (!payloadArg) return JSON.stringify(args)
  const payload = asText(args[payloadArg] ?? undefined)
  if (payload === undefined) throw new Error(say('mqtt.noArgument', { payloadArg }))
  return payload
}

/** In a template that is JSON a value stays one value: a quote or a comma in it cannot add a field. */
function fillTemplate(template: string, values: PlaceholderValues): string {
  const isJson = typeof parseJson(expandPlaceholders(template, () => '0')) === 'object'
  if (!isJson) return expandPlaceholders(template, values)
  const fill = (part: string, write: (value: string) => string) =>
    expandPlaceholders(part, (name) => {
      const value = values(name)
      return value === undefined ? undefined : write(value)
    })
  return template
    .split(JSON_STRING)
    .map((part) => fill(part, part.startsWith('"') ? insideString : asJsonValue))
    .join('')
}

const asText = (value: unknown): string | undefined =>
  typeof value === 'string' ? value : JSON.stringify(value)
const insideString = (text: string) => JSON.stringify(text).slice(1, -1)
const asJsonValue = (text: string) => (parseJson(text) === undefined ? JSON.stringify(text) : text)
