/** The evidence that the program writes by itself: how compiles ended, and a simulated run that did something. */
import { hash } from 'node:crypto'
import { basename } from 'node:path'
import { faultsIn } from '@larkspan/core/circuit/circuitSpec.ts'
import {
  EVIDENCE_FILE,
  type EvidenceEntry,
  effectiveEvidence,
  judgeBuilds,
  parseEvidence,
} from '@larkspan/core/product/evidence.ts'
import {
  SIM_PASS_MIN_CYCLES,
  type SimRecordResult,
  type SimRunReport,
  simulationInput,
} from '@larkspan/core/product/simRun.ts'
import { errorText } from '@larkspan/core/result.ts'
import { splitFQBN } from '@larkspan/core/sketch/splitFQBN.ts'
import { say } from '../base/say.ts'
import { originOf } from '../toolchain/arduino/compile/firmwareOrigins.ts'
import { firmwareFingerprint, staleFirmware, timedFirmwareFingerprint } from './firmwareFiles.ts'
import { appendEvidence, isProductProject, readProductFile } from './productFiles.ts'

const CYCLES_PER_MS = 16_000
const DAY_MS = 86_400_000
const PARTS_NAMED = 3

/**
 * Answers whether a line was added: not for other projects, nor twice for the same sources and board, and a failure only
 * where it ends what an earlier pass has proven. Never throws.
 */
export function recordCompileEvidence(
  root: string,
  { fqbn, success }: { fqbn: string; success: boolean },
): boolean {
  try {
    if (!isProductProject(root)) return false
    const fingerprint = firmwareFingerprint(root) || undefined
    const fingerprints = [fingerprint, timedFirmwareFingerprint(root)]
    const { hasPassed, hasFailedSince } = judgeBuilds(readEvidence(root))
    const { board } = splitFQBN(fqbn)
    const isSame = (entry: EvidenceEntry) =>
      entry.result === 'pass' &&
      fingerprints.includes(entry.fingerprint) &&
      [board, undefined].includes(boardOf(entry))
    const isKnown = success
      ? !hasFailedSince && fingerprint && findRecorded(root, 'compile', isSame)
      : !hasPassed || hasFailedSince
    if (isKnown) return false
    appendEvidence(root, {
      stage: 'software',
      claim: say(success ? 'evidence.compiled' : 'evidence.notCompiled', { fqbn }),
      result: success ? 'pass' : 'fail',
      covers: [],
      does_not_cover: success
        ? [say('evidence.not.behaviour'), say('evidence.not.electrical'), say('evidence.not.assembly')]
        : [],
      by: 'system',
      source: 'compile',
      fingerprint,
      board: board || undefined,
    })
    return true
  } catch (error) {
    console.warn('[Product] 写编译证据失败（不影响编译结果）:', errorText(error))
    return false
  }
}

/** Records a run only when it used the firmware and circuit that are on disk now. Never throws. */
export function recordSimulationEvidence(root: string, report: SimRunReport): SimRecordResult {
  if (!root) return refusal(say('sim.record.noProject'))
  if (!isProductProject(root)) return { ok: true, recorded: false, skipped: 'not-product' }
  try {
    const firmware = report.hexFile.replaceAll('\\', '/').trim()
    const inputHash = report.inputHash.trim()
    const objection = objectionTo(root, firmware, inputHash)
    if (objection) return refusal(objection)

    const fingerprint = `sha256:${inputHash}`
    const run = measuresOf(report)
    // A run that only printed says nothing of the circuit, so the first one that moves something is news, as is any that
    // moves a part which no other has moved.
    const showsAll = ({ pinChanges, parts = [] }: EvidenceEntry) =>
      Boolean(pinChanges || !run.pinChanges) && (run.parts ?? []).every((id) => parts.includes(id))
    const earlier = findRecorded(
      root,
      'simulation',
      (entry) => entry.fingerprint === fingerprint && showsAll(entry),
    )
    if (earlier) return { ok: true, recorded: false, skipped: 'duplicate', id: earlier.id }

    if (run.cycles < SIM_PASS_MIN_CYCLES || !(run.parts || run.pinChanges || run.serialBytes)) {
      return { ok: true, recorded: false, skipped: 'not-enough-signal' }
    }
    const id = appendEvidence(root, {
      stage: 'integration',
      claim: claimOf(run, firmware),
      result: 'pass',
      covers: [],
      does_not_cover: [say('evidence.not.hardware'), say('evidence.not.parts'), say('evidence.not.analogue')],
      by: 'system',
      source: 'simulation',
      fingerprint,
      firmware,
      ...run,
    })
    return { ok: true, recorded: true, id }
  } catch (error) {
    console.warn('[Product] 写仿真证据失败（不影响仿真结果）:', errorText(error))
    return refusal(errorText(error))
  }
}

export const simulationInputHash = (firmware: string, diagram: string): string =>
  hash('sha256', simulationInput(firmware, diagram))

const refusal = (error: string): SimRecordResult => ({ ok: false, recorded: false, error })

const readEvidence = (root: string) => parseEvidence(readProductFile(root, EVIDENCE_FILE))

/** Of a compile. Older entries name it only at the end of their claim. */
function boardOf({ board, claim = '' }: EvidenceEntry): string | undefined {
  const fqbn = board ?? /[(（]([\w.-]+:[^()（）]+)[)）]$/.exec(claim)?.[1]
  return fqbn && splitFQBN(fqbn).board
}

/** What was withdrawn may be proven again. */
function findRecorded(root: string, source: string, isSame: (entry: EvidenceEntry) => boolean) {
  return effectiveEvidence(readEvidence(root)).findLast(
    (entry) => entry.by === 'system' && entry.source === source && isSame(entry),
  )
}

function objectionTo(root: string, firmware: string, inputHash: string): string | undefined {
  if (!/^build\/[^/]+\.(hex|bin|uf2|ihx)$/i.test(firmware))
    return say('sim.record.badPath', { path: firmware || say('sim.record.emptyPath') })
  if (!firmware.startsWith('build/')) return say('sim.record.outsideBuild')
  const firmwareText = readProductFile(root, firmware)
  if (!firmwareText.trim()) return say('sim.record.noFirmware')
  if (staleFirmware(root, [basename(firmware)]).length > 0) return say('sim.record.stale')
  if (originOf(root, basename(firmware))?.sources && !firmwareFingerprint(root))
    return say('sim.record.sourceless')
  if (!inputHash) return say('sim.record.noHash')
  const diagramText = readProductFile(root, 'diagram.json')
  if (inputHash !== simulationInputHash(firmwareText, diagramText)) return say('sim.record.changed')
  return faultsIn(diagramText).length > 0 ? say('sim.record.faulty') : undefined
}

/** The report's figures and names, made safe to store and to show to a model. */
function measuresOf(report: SimRunReport) {
  const count = (value: number, ceiling: number) => Math.min(Math.max(0, Math.round(value)), ceiling)
  const cycles = count(report.cycles, 1e12)
  const ids = report.parts
    .map((id) => id.replace(/\p{Cc}/gu, '').trim())
    .filter((id) => /^[^\s/\\]{1,32}$/.test(id))
  return {
    board: /^[\w.-]{1,40}$/.test(report.board) ? report.board : undefined,
    cycles,
    simulatedMs: count(report.simulatedMs, DAY_MS) || Math.round(cycles / CYCLES_PER_MS),
    pinChanges: count(report.pinChanges, 1e9),
    serialBytes: count(report.serialBytes, 1e9),
    parts: ids.length > 0 ? [...new Set(ids)] : undefined,
  }
}

function claimOf(run: ReturnType<typeof measuresOf>, firmware: string): string {
  return say('evidence.simulated', {
    seconds: (run.simulatedMs / 1000).toFixed(2),
    cycles: (run.cycles / 1e6).toFixed(1),
    signal: signalOf(run.pinChanges, run.parts),
    serial: run.serialBytes > 0 ? say('evidence.serial', { n: run.serialBytes }) : say('evidence.noSerial'),
    firmware,
  })
}

function signalOf(n: number, parts?: string[]): string {
  if (!parts) return n > 0 ? say('evidence.unnamedChanges', { n }) : say('evidence.noChange')
  const named = parts.slice(0, PARTS_NAMED).join(say('common.listSeparator'))
  const more = parts.length > PARTS_NAMED ? say('evidence.more') : ''
  return say('evidence.changes', { n, count: parts.length, parts: named + more })
}
