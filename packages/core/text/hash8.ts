/** A fingerprint of a text as eight hexadecimal digits: FNV-1a over its UTF-16 units. It guards against nobody. */
export function hash8(text: string): string {
  let hash = 2166136261
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash ^ text.charCodeAt(index), 16777619)
  return (hash >>> 0).toString(16).padStart(8, '0')
}
