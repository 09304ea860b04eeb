/** Reads a cron expression of five fields. It refuses only what can never fire. */
import { type Language, type TextValues, textLookup } from '../i18n/lookup.ts'
import { cronTexts } from '../i18n/texts/cronTexts.ts'
import { asFailure, type Result } from '../result.ts'

type FieldName = 'minute' | 'hour' | 'dom' | 'month' | 'dow'

/** Sunday is 0. A day field is "all" only when it is written as a bare star. */
export type CronFields = Record<FieldName, ReadonlySet<number>> & { domAll: boolean; dowAll: boolean }

/**
 * A name's value is its index plus "min", so jan is 1 and sun is 0. Weekdays run to 7 because 7
 * also means Sunday; parseField folds it to 0.
 */
const RANGES: Record<FieldName, { min: number; max: number; names?: string[] }> = {
  minute: { min: 0, max: 59 },
  hour: { min: 0, max: 23 },
  dom: { min: 1, max: 31 },
  month: { min: 1, max: 12, names: 'jan feb mar apr may jun jul aug sep oct nov dec'.split(' ') },
  dow: { min: 0, max: 7, names: 'sun mon tue wed thu fri sat'.split(' ') },
}
/**
 * February has 29, so a leap day counts as a date that can occur.
 */
const MAX_DAYS = [31, 29, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31]

const cronText = textLookup(cronTexts)
type Say = (key: keyof typeof cronTexts, values?: TextValues) => string

export function validateCron(expression: string, language?: Language): Result<{ fields: CronFields }> {
  try {
    return { ok: true, fields: parse(expression.trim(), (key, values) => cronText(key, language, values)) }
  } catch (error) {
    return asFailure(error)
  }
}

function parse(expression: string, say: Say): CronFields {
  // Splitting an empty string gives one empty field, which would be reported as a wrong count.
  if (!expression) throw new Error(say('cron.empty'))
  const texts = expression.split(/\s+/)
  if (texts.length !== 5)
    throw new Error(say(texts.length === 6 ? 'cron.seconds' : 'cron.fieldCount', { count: texts.length }))

  const [minute = '', hour = '', dom = '', month = '', dow = ''] = texts
  const fields = {
    minute: parseField('minute', minute, say),
    hour: parseField('hour', hour, say),
    dom: parseField('dom', dom, say),
    month: parseField('month', month, say),
    dow: parseField('dow', dow, say),
    domAll: dom === '*',
    dowAll: dow === '*',
  }
  // With a weekday it fires on that, whatever the day of the month.
  const firstDay = Math.min(...fields.dom)
  // The earliest day decides: "30,31" in month 2 is refused because 29 < 30, while "31" in "2,3"
  // passes because March has it.
  if (fields.dowAll && [...fields.month].every((month) => MAX_DAYS[month - 1]! < firstDay))
    throw new Error(say('cron.never', { months: listed(fields.month), days: listed(fields.dom) }))
  return fields
}

function parseField(name: FieldName, text: string, say: Say): Set<number> {
  const { min, max, names = [] } = RANGES[name]
  const refusal: (...why: Parameters<Say>) => Error = (key, values) =>
    new Error(say('cron.field', { field: say(`cron.name.${name}`), text, why: say(key, values) }))

  function valueIn(word: string): number {
    const named = names.indexOf(word.toLowerCase())
    // Digits only: Number would read an empty word, as in "5-", as 0.
    if (named < 0 && !/^\d+$/.test(word)) throw refusal('cron.unknownValue')
    return named < 0 ? Number(word) : named + min
  }

  const values = new Set<number>()
  for (const item of text.split(',')) {
    if (!item) throw refusal('cron.emptyItem')
    const [body, stepText] = splitOnce(item, '/')
    if (stepText !== undefined && !/^\d+$/.test(stepText))
      throw refusal('cron.badStep', { step: stepText || say('cron.blank') })
    const step = Number(stepText ?? 1)
    // A step of 0 would keep the loop below from ending.
    if (step === 0) throw refusal('cron.zeroStep')

    const [from, to] = body === '*' ? [String(min), String(max)] : splitOnce(body, '-')
    const first = valueIn(from)
    // A lone value with a step runs to the maximum: minute "1/20" gives 1, 21 and 41. Without a
    // step it stands for itself.
    const last = valueIn(to ?? (stepText ? String(max) : from))
    if ([first, last].some((end) => end < min || end > max)) throw refusal('cron.outOfRange', { min, max })
    if (first > last) throw refusal('cron.reversed')
    // Weekday "1/3" visits 1, 4 and 7, stored as 1, 4 and 0. Folding earlier would make "5-7" a
    // reversed range.
    for (let value = first; value <= last; value += step) values.add(name === 'dow' ? value % 7 : value)
  }
  return values
}

/**
 * Splits at the first mark only, so "1-2-3" leaves "2-3", which valueIn refuses.
 */
function splitOnce(text: string, mark: string): [before: string, after?: string] {
  const at = text.indexOf(mark)
  return at < 0 ? [text] : [text.slice(0, at), text.slice(at + 1)]
}

/**
 * Without the comparison, sort would go by text and put 10 before 2.
 */
const listed = (values: Set<number>) => [...values].sort((one, other) => one - other).join('/')
