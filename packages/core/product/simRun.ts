/** A simulated run as the page reports it, and what the core process answers. */
import { fields, list, number, text } from '../json/checks.ts'

/** One second at 16 MHz: the shortest run that counts as evidence. */
export const SIM_PASS_MIN_CYCLES = 16_000_000

export const simRunReport = fields({
  projectPath: text,
  /** Relative to the project. */
  hexFile: text,
  /** SHA-256 of `simulationInput`, in hexadecimal digits. */
  inputHash: text,
  board: text,
  cycles: number,
  simulatedMs: number,
  /** Changes of level that the firmware made on wired parts, and the ids of those parts. */
  pinChanges: number,
  parts: list(text),
  serialBytes: number,
})

export type SimRunReport = ReturnType<typeof simRunReport>

export type SimRecordResult =
  | { ok: true; recorded: true; id: string }
  | { ok: true; recorded: false; skipped: 'not-product' | 'duplicate' | 'not-enough-signal'; id?: string }
  | { ok: false; recorded: false; error: string }

/** What both sides hash: equal hashes prove that the run used the firmware and the circuit that are on disk. */
export const simulationInput = (firmware: string, diagram: string): string =>
  `${firmware}\0${diagram}`.replaceAll('\r\n', '\n')
