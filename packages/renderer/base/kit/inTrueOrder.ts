/** Writes out the characters that turn the order of a text: neither a command nor a file may look like another one. */
export function inTrueOrder(text: string): string {
  return text.replace(/[\u202a-\u202e\u2066-\u2069]/g, (mark) => `\\u${mark.charCodeAt(0).toString(16)}`)
}
