import { expect, test, vi } from 'vitest'
import { blankEeprom, Chip, CLOCK_HZ } from './Chip.ts'
import { loadIntelHex } from './loadIntelHex.ts'
import { compileSketch } from './testing/breadboard.ts'

vi.setConfig({ testTimeout: 120_000 })

/** What the sketch has printed after that time. */
async function printedBy(sketch: string, afterMs: number): Promise<string> {
  const chip = new Chip(loadIntelHex(await compileSketch(sketch))!, blankEeprom())
  let text = ''
  while (chip.cpu.cycles < (afterMs * CLOCK_HZ) / 1000) text += String.fromCharCode(...chip.run(4000))
  return text
}

test('a serial port that is opened a second time goes on sending', async () => {
  const line = 'longer than the 64 bytes that wait to be sent while the port is busy with others'
  const sketch = `void setup() { Serial.begin(9600); Serial.begin(115200); Serial.print("${line}"); }\nvoid loop() {}`
  expect(await printedBy(sketch, 30)).toBe(line)
})

test('a serial port that was never opened sends nothing', async () => {
  expect(await printedBy('void setup() { Serial.print("lost"); }\nvoid loop() {}', 5)).toBe('')
})

test('the watchdog resets a sketch that hangs, and its pins', async () => {
  const sketch = `#include <avr/wdt.h>
    void setup() {
      Serial.begin(115200); Serial.print(digitalRead(8)); Serial.print(digitalRead(9));
      pinMode(8, OUTPUT); digitalWrite(8, HIGH); analogWrite(9, 254);
      wdt_enable(WDTO_120MS); delay(100); wdt_reset(); delay(60); Serial.print("!");
    }
    void loop() {}`
  expect(await printedBy(sketch, 500)).toBe('00!00!')
})

test('a sketch that is reset while it prints begins anew and prints nothing of before', async () => {
  const sketch = `#include <avr/wdt.h>
    void setup() { Serial.begin(9600); Serial.print("<"); wdt_enable(WDTO_15MS); while (true) Serial.print("x"); }
    void loop() {}`
  expect(await printedBy(sketch, 400)).toMatch(/^(<x{14,18}){4}/)
})
