/** What follows a tool's answer about the file that it has written. */
import { basename } from 'node:path'
import { buildCircuitSpec } from '@larkspan/core/circuit/circuitSpec.ts'
import { parseDiagram } from '@larkspan/core/circuit/diagram.ts'
import { textOf } from '@larkspan/system/lookAround.ts'
import { appLanguage, say } from '../../../base/say.ts'
import type { ToolRun } from '../../../base/tools/ToolRun.ts'
import { instructionsFor } from './instructionsFor.ts'

const MAX_FAULTS = 10

export const notesOnFile = (path: string, run: ToolRun): string =>
  circuitFaults(path) + instructionsFor(path, run)

/** Nothing else tells the model: the simulator shows its warnings to the user alone. */
function circuitFaults(path: string): string {
  if (basename(path) !== 'diagram.json') return ''
  const parsed = parseDiagram(textOf(path) ?? '', appLanguage())
  const faults = parsed.ok
    ? [...parsed.warnings, ...buildCircuitSpec(parsed.diagram, appLanguage()).warnings]
    : [parsed.error]
  if (faults.length === 0) return ''
  const left = faults.length - MAX_FAULTS
  const shown =
    left > 0 ? [...faults.slice(0, MAX_FAULTS), say('sim.moreCircuitFaults', { count: left })] : faults
  return `\n${say('sim.circuitFaults')}\n${shown.join('\n')}`
}
