import { fnv1a } from '../text/fnv1a.ts'
import { parseDiagram } from './diagram.ts'
import { partValue } from './partAttributes.ts'

/** Changes with what somebody would solder: parts, values and connections, not places. Empty without a circuit. */
export function circuitFingerprint(diagramText: string): string {
  const parsed = parseDiagram(diagramText)
  if (!parsed.ok) return ''
  const { parts, connections } = parsed.diagram
  const keys = [
    ...parts.map((part) => [part.id, part.type, partValue(part)]),
    ...connections.map(({ from, to }) => [from, to].sort()),
  ]
  return fnv1a(
    keys
      .map((key) => JSON.stringify(key))
      .sort()
      .join(''),
  )
}
