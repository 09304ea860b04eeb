/*
 * Checks where `mergeTabs` puts the prototypes and the `#line` marks around them, with two tabs
 * held in memory.
 */
import { expect, test } from 'vitest'
import { mergeTabs } from './sketch.ts'

test('prototypes stand below the types, above the first use, and keep every line its number', async () => {
  const tabs = [
    { path: '/s/s.ino', text: 'struct A {};\nTask task(&tick);\nvoid setup() {}' },
    { path: '/s/t.ino', text: '\nvoid tick(A a) {}' },
  ]
  expect((await mergeTabs(tabs, async () => undefined)).split('\n')).toEqual([
    '#include <Arduino.h>',
    ...['#line 1 "/s/s.ino"', 'struct A {};'],
    ...['#line 3 "/s/s.ino"', 'void setup();', '#line 2 "/s/t.ino"', 'void tick(A a);'],
    ...['#line 2 "/s/s.ino"', 'Task task(&tick);', 'void setup() {}'],
    ...['#line 1 "/s/t.ino"', '', 'void tick(A a) {}', ''],
  ])
})
