/** Reads what a project has to simulate, or why it has nothing. */
import { DEFAULT_BOARD, isSimulatedBoard } from '@larkspan/core/circuit/boardPins.ts'
import type { CircuitSpec } from '@larkspan/core/circuit/CircuitPart.ts'
import { buildCircuitSpec } from '@larkspan/core/circuit/circuitSpec.ts'
import { type Diagram, findBoardParts, parseDiagram } from '@larkspan/core/circuit/diagram.ts'
import { simulationInput } from '@larkspan/core/product/simRun.ts'
import { asFailure, attempt } from '@larkspan/core/result.ts'
import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { preferences } from '../../base/state/preferences.ts'
import { readDiagramText } from '../circuitEditor/diagramFile.ts'

export interface Circuit {
  /** The project has no `diagram.json`, or a blank one. */
  isMissing?: boolean
  diagram?: Diagram
  error?: string
  warnings?: string[]
  firmwareError?: string
  /** With it there is something to run. */
  firmware?: { file: string; hex: string; circuit: CircuitSpec; boardType: string; inputHash: string }
}

export async function readCircuit(projectPath: string): Promise<Circuit> {
  const [read, built] = await Promise.all([
    attempt(async () => ({ text: await readDiagramText(projectPath) })),
    bridge.project.loadFirmware(projectPath).catch(asFailure),
  ])
  if (!read.ok) return { error: t('sim.readFailed', { message: read.error }) }
  if (read.text === undefined) return { isMissing: true }
  const { language } = preferences.getState()
  const parsed = parseDiagram(read.text, language)
  if (!parsed.ok) return { error: parsed.error }

  const { diagram } = parsed
  const boardType = findBoardParts(diagram)[0]?.type ?? DEFAULT_BOARD
  if (!isSimulatedBoard(boardType))
    return { diagram, error: t('sim.unsupportedBoard', { board: boardType.replace('wokwi-', '') }) }

  const { warnings: wiringWarnings, faults: _, ...circuit } = buildCircuitSpec(diagram, language)
  const warnings = [...parsed.warnings, ...wiringWarnings]
  if (!built.ok) return { diagram, warnings, firmwareError: built.error }
  const inputHash = await sha256(simulationInput(built.text, read.text))
  return { diagram, warnings, firmware: { file: built.file, hex: built.text, circuit, boardType, inputHash } }
}

async function sha256(text: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('')
}
