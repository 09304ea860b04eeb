/** What the simulation's worker and its host tell each other. */
import type { CircuitSpec } from '@larkspan/core/circuit/CircuitPart.ts'

/** What a part shows. */
export type PartState =
  | { kind: 'board'; ledPower: boolean; led13: boolean }
  | { kind: 'led'; value: boolean; brightness: number }
  | { kind: 'rgb'; r: number; g: number; b: number }
  | { kind: 'button'; pressed: boolean }
  | { kind: 'pot'; value: number }
  | { kind: 'buzzer'; signal: boolean; freq: number }
  | { kind: 'servo'; angle: number }
  | { kind: 'ldr'; lux: number; analog: number; digital: boolean }
  /** For each digit its segments A to G and the point, 1 when lit. */
  | { kind: 'seg7'; values: number[]; colon: boolean }
  | { kind: 'hcsr04'; distance: number; busy: boolean }
  | { kind: 'dht22'; temperature: number; humidity: number }
  | {
      kind: 'lcd'
      characters: number[]
      cursorX: number
      cursorY: number
      cursor: boolean
      blink: boolean
      backlight: boolean
    }
  /** Eight pages of 128 columns; bit n of a byte is row n of its page. */
  | { kind: 'ssd1306'; pixels: Uint8Array }

/** What the user does to a part. Each model reads its own fields. */
export interface PartInput {
  pressed?: boolean
  value?: number
  lux?: number
  distance?: number
  temperature?: number
  humidity?: number
}

/** What the firmware has done since it started: changes of level on wired parts, those parts, and serial output. */
export interface Activity {
  pinChanges: number
  parts: string[]
  serialBytes: number
}

/** What a run shows to be wrong, and the parts, pins or I2C addresses that it concerns. */
export interface RunFault {
  kind:
    | 'shortingButtons'
    | 'unfedParts'
    | 'openInputs'
    | 'openButtons'
    | 'liftedButtons'
    | 'drivenEchos'
    | 'unknownInputs'
    | 'otherI2cAddress'
    | 'unansweredI2c'
    | 'onSerialPins'
    | 'idleOutputs'
    | 'unreadButtons'
  ids: string[]
}

export type SimHostMessage =
  | { type: 'load'; hex: string; circuit: CircuitSpec }
  | { type: 'run' | 'pause' | 'reset' }
  | { type: 'speed'; value: number }
  | { type: 'partInput'; partId: string; input: PartInput }
  | { type: 'serialIn'; bytes: Uint8Array }

export type SimWorkerMessage =
  /** Answers every "load"; not `ok` when the text is no Intel HEX. */
  | { type: 'loaded'; refusal?: 'notIntelHex' | 'otherChip' }
  /** Answers every "reset": what came before it is of the run that has ended. */
  | { type: 'restarted' }
  | {
      type: 'status'
      running: boolean
      cycles: number
      activity?: Activity
      faults?: RunFault[]
    }
  | { type: 'partState'; states: Map<string, PartState> }
  | { type: 'serial'; bytes: Uint8Array }
  | { type: 'error'; message: string }
