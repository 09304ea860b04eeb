/** Whether the simulator keeps real time, stays quick to pause, and lets the page keep its frames. */
import { registerHooks } from 'node:module'
import { buildCircuitSpec } from '@larkspan/core/circuit/circuitSpec.ts'
import { decodeTable } from '@larkspan/emulator/decodeTable.ts'
import { breadboard, compileSketch } from '@larkspan/emulator/testing/breadboard.ts'
import { avrInstruction } from 'avr8js'
import type { Page } from 'playwright-core'
import { startApp } from '../support/App.ts'
import { type Figure, median, percentile, time } from '../support/figures.ts'
import { drag, middleOf, openProduct, simButton } from '../support/simulatorActions.ts'

const FRAME_LIMIT_MS = 20
const WATCHED_MS = 5000
const DRAG_STEPS = 300
const CIRCUIT = breadboard({ led: 'A>5 C>GND', servo: 'PWM>9', ssd1306: 'DATA>A4 CLK>A5' })
/**
 * The loop keeps all three parts of CIRCUIT at work: the LED's brightness on pin 5, the servo's
 * pulse on pin 9, and 30 data bytes to the display in each pass.
 */
const BUSY_SKETCH = `#include <Wire.h>
void send(byte control, byte value, byte times) {
  Wire.beginTransmission(0x3c); Wire.write(control); while (times--) Wire.write(value); Wire.endTransmission();
}
void setup() {
  Wire.begin(); send(0, 0x20, 1); send(0, 0, 1); send(0, 0xaf, 1);
  pinMode(9, OUTPUT); ICR1 = 39999; TCCR1A = 0b10000010; TCCR1B = 0b11010;
}
void loop() { analogWrite(5, millis() / 8 % 256); OCR1A = 1100 + millis() % 3600; send(0x40, millis() / 64, 30); }`
/**
 * Writing a one to a bit of PIND flips that pin, and 32 is bit 5, hence pin 5. The inner loop
 * never returns, so the sketch does nothing but make edges.
 */
const TOGGLING_SKETCH = 'void setup() { pinMode(5, OUTPUT); }\nvoid loop() { for (;;) PIND = 32; }'

export async function measure(): Promise<Figure[]> {
  // Compiling may overlap, but the measurements below may not: each is awaited before the next
  // begins, so they do not compete for the processor.
  const [busy, toggling] = await Promise.all([compileSketch(BUSY_SKETCH), compileSketch(TOGGLING_SKETCH)])
  // The names run led_0, servo_1, dht22_2, led_3, servo_4 and so on, all wired alike.
  // `measureDrag` relies on servo_4 being there.
  const crowd = breadboard(
    Object.fromEntries(
      Array.from({ length: 49 }, (_, n) => [
        `${['led', 'servo', 'dht22'][n % 3]}_${n}`,
        'A>5 C>GND PWM>9 SDA>2',
      ]),
    ),
  )
  return [
    ...(await measureSlices(busy, toggling)),
    ...(await inSimulator(busy, CIRCUIT, measurePace)),
    ...(await inSimulator(toggling, CIRCUIT, measurePause)),
    ...(await inSimulator(busy, crowd, measureDrag)),
  ]
}

async function measureSlices(busy: string, toggling: string): Promise<Figure[]> {
  // The same loop as in the page's build.
  const hooks = registerHooks({
    load(url, context, next) {
      // Modules for which `load` returns no source go on to the next loader. `shortCircuit` tells
      // Node.js that leaving out `next` is intended.
      const source = decodeTable().load(url)
      return source ? { source, format: 'module', shortCircuit: true } : next(url, context)
    },
  })
  // These imports are dynamic because static ones would be loaded before the hook is registered.
  // Once they are in, the hook can go.
  const { Simulation } = await import('@larkspan/emulator/Simulation.ts')
  const { SLICE_INSTRUCTIONS } = await import('@larkspan/emulator/RunLoop.ts')
  const { blankEeprom } = await import('@larkspan/emulator/Chip.ts')
  const { loadIntelHex } = await import('@larkspan/emulator/loadIntelHex.ts')
  hooks.deregister()
  const powerUp = (hex: string, circuit = CIRCUIT) =>
    new Simulation(loadIntelHex(hex)!, blankEeprom(), buildCircuitSpec(circuit))

  // The display stays, or the sketch would run other instructions.
  const [whole, { chip }] = [powerUp(busy), powerUp(busy, breadboard({ ssd1306: 'DATA>A4 CLK>A5' }))]
  // The bare loop runs as many instructions as one slice, on a chip of its own, so neither run
  // disturbs the other's state. Its median is the floor and also the limit: a whole slice may take
  // no longer than this.
  function runBare() {
    for (let done = 0; done < SLICE_INSTRUCTIONS; done++) {
      avrInstruction(chip.cpu)
      chip.cpu.tick()
    }
  }
  const [slices, bare]: [number[], number[]] = [[], []]
  for (let slice = 0; slice < 500; slice++) {
    slices.push(await time(() => whole.run(SLICE_INSTRUCTIONS)))
    bare.push(await time(runBare))
  }

  const restless = powerUp(toggling)
  const heapBefore = process.memoryUsage().heapUsed
  for (let slice = 0; slice < 500; slice++) restless.run(SLICE_INSTRUCTIONS)
  // A garbage collection between the two readings can make the heap smaller than before, which
  // counts as no growth.
  const grownMb = Math.max(0, process.memoryUsage().heapUsed - heapBefore) / 2 ** 20
  return [
    {
      what: 'a slice of the simulator',
      value: median(slices),
      floor: { what: "the library's loop", value: median(bare) },
      limit: median(bare),
    },
    { what: 'memory taken by 16 million edges', value: grownMb, unit: 'MB', limit: 32 },
  ]
}

/**
 * Each measurement gets a fresh app. The pause button appears once the simulation runs, so
 * `measureIn` starts with a running sketch.
 */
async function inSimulator(hex: string, circuit: object, measureIn: (page: Page) => Promise<Figure[]>) {
  const app = await startApp()
  try {
    await openProduct(app, { 'diagram.json': JSON.stringify(circuit), 'build/firmware.ino.hex': hex })
    await simButton(app.page, 'sim.run').click()
    await simButton(app.page, 'sim.pause').waitFor()
    return await measureIn(app.page)
  } finally {
    await app.stop()
  }
}

async function measurePace(page: Page): Promise<Figure[]> {
  // The first group of digits is divided by 16 to give milliseconds: 16000 becomes 1000. A text
  // without digits gives 0.
  const simulatedMs = async () => Number(/\d+/.exec(await page.locator('.sim__cycles').innerText())) / 16
  const [before, start] = [await simulatedMs(), performance.now()]
  const frames = await frameTimes(page)
  // Real milliseconds per simulated second: if 5,000 ms pass while 4,900 are simulated, this is
  // about 1,020. The limit of 1000 / 0.95 allows about 1,053, which is 95 percent of real time.
  const perSecond = (1000 * (performance.now() - start)) / ((await simulatedMs()) - before)
  return [
    { what: 'a simulated second with LED, servo and display', value: perSecond, limit: 1000 / 0.95 },
    { what: 'a frame meanwhile, 95th percentile', value: percentile(frames, 95), limit: FRAME_LIMIT_MS },
  ]
}

async function measurePause(page: Page): Promise<Figure[]> {
  // The button is looked up before the clock starts, and `dispatchEvent` skips the checks that
  // `click` makes first, so the time is that of the page's reaction until the run button is back.
  const pause = await simButton(page, 'sim.pause').elementHandle()
  const value = await time(() =>
    pause!.dispatchEvent('click').then(() => simButton(page, 'sim.run').waitFor()),
  )
  return [{ what: 'Pause while a pin toggles without pause', value, limit: 500 }]
}

async function measureDrag(page: Page): Promise<Figure[]> {
  await simButton(page, 'sim.edit').click()
  const [x, y] = await middleOf(page.locator('[data-part="servo_4"]'))
  // The recording is started first, so that it covers the beginning of the drag. Both run side by
  // side, and the frames are taken for WATCHED_MS however long the drag lasts.
  const [frames] = await Promise.all([frameTimes(page), drag(page, [x, y], [x + 400, y + 500], DRAG_STEPS)])
  return [
    {
      what: 'a frame while one of 50 parts is dragged, 95th percentile',
      value: percentile(frames, 95),
      limit: FRAME_LIMIT_MS,
    },
  ]
}

/**
 * Works on the timestamps that the browser hands to frame callbacks. After `slice(1)`, `index`
 * points at the stamp before `at`, so stamps of 0, 16 and 50 give the frames 16 and 34.
 */
const frameTimes = (page: Page) =>
  page.evaluate(async (forMs) => {
    const times = [await new Promise(requestAnimationFrame)]
    while (times.at(-1)! - times[0]! < forMs) times.push(await new Promise(requestAnimationFrame))
    return times.slice(1).map((at, index) => at - times[index]!)
  }, WATCHED_MS)
