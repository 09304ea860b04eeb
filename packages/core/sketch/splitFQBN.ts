/** A board id as `vendor:arch:board`, apart from the options written behind it, in their order. */
export function splitFQBN(fqbn: string): { board: string; written: [name: string, value: string][] } {
  const parts = fqbn.split(':')
  const pairs = parts
    .slice(3)
    .join(':')
    .matchAll(/(?<![^,=])([^,=]+)=([^,]*)/g)
  return {
    board: parts.slice(0, 3).join(':'),
    written: [...pairs].map(([, name, value]) => [name!, value!]),
  }
}
