import { CPU } from 'avr8js'
import { expect, onTestFinished, test, vi } from 'vitest'
import { blankEeprom, Chip } from './Chip.ts'
import { fastRunInstructions } from './decodeTable.ts'
import { loadIntelHex } from './loadIntelHex.ts'
import type { SimWorkerMessage } from './messages.ts'
import { RunLoop } from './RunLoop.ts'
import { runInstructions } from './runInstructions.ts'
import { compileSketch } from './testing/breadboard.ts'

vi.setConfig({ testTimeout: 120_000 })

const firmware = compileSketch(`#include <EEPROM.h>
#include <SPI.h>
void setup() {
  delay(20); Serial.begin(115200); SPI.begin(); SPI.transfer(1);
  EEPROM.write(1, 0); EEPROM.write(0, EEPROM.read(0) + 2); Serial.print(EEPROM.read(0));
}
void loop() { if (Serial.available()) Serial.write(Serial.read()); analogWrite(5, millis() * 1.7); }`)

test.each([
  ['no record', 'hello', undefined],
  ['bytes beyond the flash', ':020000040001F9\n:0100000001FE', undefined],
  [
    'a wrong checksum, and a record after the end',
    ':020001000A0B00\r\n:00000001FF\r\n:0100000001FE',
    [0, 10, 11],
  ],
  ['a damaged pair', ':0300000001ZZ0300', [1, 0, 0]],
])('Intel HEX with %s', (_, text, bytes) => {
  const flash = loadIntelHex(text)
  expect(flash && [...flash.subarray(0, 3)]).toEqual(bytes)
})

test("a Mega's firmware is refused, and does not run", async () => {
  const heard: SimWorkerMessage[] = []
  const loop = new RunLoop((message) => heard.push(message))
  onTestFinished(() => loop.receive({ type: 'pause' }))
  const hex = await compileSketch('void setup() {}\nvoid loop() {}', 'mega')
  loop.receive({
    type: 'load',
    hex,
    circuit: { boards: [], parts: [], wiredPins: [], analogPins: [], unknownInputs: [], resetPins: [] },
  })
  loop.receive({ type: 'run' })
  expect(heard).toEqual([{ type: 'loaded', refusal: 'otherChip' }])
})

test('input waits for the receiver, and the EEPROM outlives a reset', async () => {
  const heard: SimWorkerMessage[] = []
  const loop = new RunLoop((message) => heard.push(message))
  onTestFinished(() => loop.receive({ type: 'pause' }))
  const printed = () =>
    Buffer.concat(heard.flatMap((message) => (message.type === 'serial' ? [message.bytes] : []))).toString()
  const patiently = { timeout: 60_000 }

  loop.receive({
    type: 'load',
    hex: await firmware,
    circuit: { boards: [], parts: [], wiredPins: [], analogPins: [], unknownInputs: [], resetPins: [] },
  })
  loop.receive({ type: 'serialIn', bytes: Buffer.from('你好') })
  loop.receive({ type: 'run' })
  await expect.poll(printed, patiently).toBe('1你好')
  loop.receive({ type: 'reset' })
  loop.receive({ type: 'run' })
  await expect.poll(printed, patiently).toBe('1你好3')
  loop.receive({ type: 'pause' })
  expect(heard.at(-1)).toMatchObject({ type: 'status', running: false, activity: { serialBytes: 1 } })
})

test("the decode table does what the library's own loop does", async () => {
  const fast = await import(
    `data:text/javascript;base64,${Buffer.from(fastRunInstructions()).toString('base64')}`
  )
  const flash = loadIntelHex(await firmware)!
  const [plain, tabled] = [runInstructions, fast.runInstructions].map((run) => {
    const { cpu } = new Chip(flash, blankEeprom())
    run(cpu, 2_000_000)
    const bare = new CPU(new Uint16Array(4), 0x10000)
    const afterEachOpcode = Array.from({ length: 0x10000 }, (_, opcode) => {
      for (let register = 0; register < 32; register++)
        bare.data[register] = (opcode * 31 + register * 7) & 0x7f
      bare.progMem[0] = opcode
      bare.pc = 0
      bare.SP = 1000
      run(bare, 1)
      return `${bare.pc} ${bare.cycles} ${bare.SREG} ${bare.data.subarray(0, 32).reduce((sum, byte) => sum + byte)}`
    })
    return [`${cpu.cycles} ${cpu.pc} ${cpu.data}`, ...afterEachOpcode]
  })
  expect(tabled!.findIndex((state, index) => state !== plain![index])).toBe(-1)
})
