/** The 32-bit FNV-1a hash of a text's code units, as 8 hexadecimal digits. It tells of a change and proves nothing. */
export function fnv1a(text: string): string {
  let hash = 2166136261
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash ^ text.charCodeAt(index), 16777619)
  return (hash >>> 0).toString(16).padStart(8, '0')
}
