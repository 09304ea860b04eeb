/** A text that goes into a file. Models send a JSON file's content as the record itself; that is written as JSON. */
export function contentArg(value: unknown): string {
  return typeof value === 'object' && value !== null ? JSON.stringify(value, null, 2) : String(value ?? '')
}
