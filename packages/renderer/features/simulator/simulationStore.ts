/** The open project's simulation. Whatever it shows or reports is of the firmware and the circuit that it holds. */
import { SIM_PASS_MIN_CYCLES } from '@larkspan/core/product/simRun.ts'
import { errorText } from '@larkspan/core/result.ts'
import type {
  Activity,
  PartInput,
  PartState,
  RunFault,
  SimWorkerMessage,
} from '@larkspan/emulator/messages.ts'
import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { showCover } from '../editor/coverStore.ts'
import { editorStore } from '../editor/editorStore.ts'
import type { Circuit } from './readCircuit.ts'
import { type SerialLines, SerialLog } from './SerialLog.ts'
import { SimulationWorker } from './SimulationWorker.ts'

export const SIMULATOR_COVER = 'simulator'

const STATUS_INTERVAL_MS = 100
const CYCLES_PER_MS = 16_000

type Evidence = { state: 'idle' } | { state: 'recorded'; id: string } | { state: 'error'; message: string }

interface SimulationFields {
  /** Nothing until the project has been read. */
  circuit: Circuit | undefined
  /** The worker holds the circuit's firmware. */
  ready: boolean
  /** Why it has stopped, or would not start, in the language of the moment. */
  runError?: () => string
  running: boolean
  cycles: number
  speed: number
  serial: SerialLines
  partStates: Map<string, PartState>
  evidence: Evidence
  /** Known once the run has lasted long enough to prove something. */
  faults: RunFault[]
}

interface SimulationActions {
  openView(): void
  /** Reads circuit and firmware again and loads them, paused. The newest call wins. */
  refresh(): Promise<void>
  /** Says in the user's present language what it has to say of the circuit. What runs goes on. */
  translate(): Promise<void>
  /** A start saves first, and builds what is old; going on after a pause does neither. */
  run(): Promise<void>
  pause(): void
  reset(): void
  setSpeed(speed: number): void
  sendPartInput(partId: string, input: PartInput): void
  /** False when no firmware is loaded. */
  sendSerial(text: string): boolean
  clearSerial(): void
  /** Forgets all of the project; only the speed stays. */
  dispose(): void
}

const AT_START = {
  running: false,
  cycles: 0,
  partStates: new Map<string, PartState>(),
  faults: [] as RunFault[],
}
const UNLOADED = { ...AT_START, ready: false, runError: undefined, evidence: { state: 'idle' } as Evidence }

const serialLog = new SerialLog()
let worker: SimulationWorker | undefined
let latestRefresh = 0
let reading = Promise.resolve()
let isStarting = false
let statusShownAt = 0
/** What the core process has heard of this run: any other part that moves is news. Nothing while there is no run. */
let reported: { isFirst: boolean; parts: string[] } | undefined

export const simulationStore = makeStore<SimulationFields & SimulationActions>((set, get) => ({
  ...UNLOADED,
  circuit: undefined,
  speed: 1,
  serial: { lines: [], oldest: 0 },

  openView: () => showCover(SIMULATOR_COVER),

  refresh() {
    reading = readAnew()
    return reading
  },

  async translate() {
    const { circuit } = get()
    const projectPath = editorStore.getState().project?.path
    if (!circuit || !projectPath) return
    const { error, warnings, firmwareError } = await read(projectPath)
    if (get().circuit === circuit) set({ circuit: { ...circuit, error, warnings, firmwareError } })
  },

  async run() {
    const { ready, running, cycles, circuit } = get()
    if (!ready || running || isStarting) return
    if (cycles === 0 && circuit?.firmware && !(await isFresh(circuit.firmware))) return
    const { speed, evidence } = get()
    reported = { isFirst: true, parts: [] }
    if (evidence.state === 'error') set({ evidence: { state: 'idle' } })
    worker?.post({ type: 'speed', value: speed })
    worker?.post({ type: 'run' })
  },

  pause: () => worker?.post({ type: 'pause' }),

  reset() {
    worker?.post({ type: 'reset' })
    set(AT_START)
    get().clearSerial()
  },

  setSpeed(speed) {
    set({ speed })
    worker?.post({ type: 'speed', value: speed })
  },

  sendPartInput: (partId, input) => worker?.post({ type: 'partInput', partId, input }),

  sendSerial(text) {
    if (get().ready) worker?.post({ type: 'serialIn', bytes: new TextEncoder().encode(text) })
    return get().ready
  },

  clearSerial() {
    worker?.dropWaitingSerial()
    set({ serial: serialLog.clear() })
  },

  dispose() {
    latestRefresh++
    stopWorker()
    set({ ...UNLOADED, circuit: undefined })
    get().clearSerial()
  },
}))

const { getState: get, setState: set } = simulationStore

/** Answers whether the project's firmware is now what the user sees in the editor. It may have to be built for that. */
type FreshenFirmware = (firmware: NonNullable<Circuit['firmware']>) => Promise<boolean>
let freshenFirmware: FreshenFirmware = async () => true

/** Whoever can build says here how. */
export function freshenFirmwareWith(freshen: FreshenFirmware): () => void {
  freshenFirmware = freshen
  return () => {
    freshenFirmware = async () => true
  }
}

async function isFresh(firmware: NonNullable<Circuit['firmware']>): Promise<boolean> {
  const { project } = editorStore.getState()
  isStarting = true
  try {
    if (!(await freshenFirmware(firmware))) return false
    // What was built or saved is being read since then.
    await reading
    return editorStore.getState().project?.path === project?.path
  } finally {
    isStarting = false
  }
}

async function readAnew(): Promise<void> {
  const mine = ++latestRefresh
  const projectPath = editorStore.getState().project?.path
  if (!projectPath) return
  reported = undefined
  // A Run pressed now would start the old firmware, and be ended without a word when the new one arrives.
  set({ ready: false })
  const circuit = await read(projectPath)
  if (mine !== latestRefresh) return
  set({ ...UNLOADED, circuit })
  if (circuit.firmware) return load(circuit.firmware)
  stopWorker()
  get().clearSerial()
}

const read = (projectPath: string): Promise<Circuit> =>
  import('./readCircuit.ts')
    .then(({ readCircuit }) => readCircuit(projectPath))
    .catch((error) => ({ error: errorText(error) }))

function load({ hex, circuit }: NonNullable<Circuit['firmware']>): void {
  try {
    worker ??= new SimulationWorker({
      onMessage: hear,
      onSerial: (text) => set({ serial: serialLog.add(text) }),
      onFailure: (message) => fail(() => t('sim.workerFailed', { message })),
    })
    worker.post({ type: 'load', hex, circuit })
  } catch (error) {
    fail(() => t('sim.workerNotStarted', { message: errorText(error) }))
  }
}

function stopWorker(): void {
  worker?.stop()
  worker = undefined
}

function fail(runError: () => string): void {
  stopWorker()
  set({ runError, ready: false, running: false })
}

function hear(message: SimWorkerMessage): void {
  if (message.type === 'loaded') {
    const { refusal } = message
    set({ ready: !refusal, runError: refusal && (() => t(`sim.${refusal}`)) })
  }
  if (message.type === 'error') fail(() => t('sim.runFailed', { message: message.message }))
  if (message.type === 'partState') set({ partStates: new Map([...get().partStates, ...message.states]) })
  if (message.type !== 'status') return

  const { running, cycles, activity, faults = [] } = message
  if (!running || !get().running || performance.now() - statusShownAt >= STATUS_INTERVAL_MS) {
    statusShownAt = performance.now()
    set({ running, cycles })
  }
  if (cycles < SIM_PASS_MIN_CYCLES) return
  if (JSON.stringify(faults) !== JSON.stringify(get().faults)) set({ faults })
  if (!activity || !reported) return
  const { isFirst, parts } = reported
  const isNews = (isFirst && activity.serialBytes > 0) || activity.parts.some((id) => !parts.includes(id))
  if (isNews) void reportRun(cycles, activity)
}

/** The core process knows a run that it has recorded already. */
async function reportRun(cycles: number, activity: Activity): Promise<void> {
  reported = { isFirst: false, parts: activity.parts }
  const { circuit } = get()
  const projectPath = editorStore.getState().project?.path
  if (!circuit?.firmware || !projectPath) return
  const { file: hexFile, inputHash, boardType: board } = circuit.firmware
  const simulatedMs = Math.round(cycles / CYCLES_PER_MS)
  const evidence = await bridge.project
    .recordSimEvidence({ projectPath, hexFile, inputHash, board, cycles, simulatedMs, ...activity })
    .then(
      (answer): Evidence => {
        if (!answer.ok) return { state: 'error', message: answer.error }
        return answer.id ? { state: 'recorded', id: answer.id } : { state: 'idle' }
      },
      (error): Evidence => ({ state: 'error', message: errorText(error) }),
    )
  if (get().circuit?.firmware === circuit.firmware) set({ evidence })
}
