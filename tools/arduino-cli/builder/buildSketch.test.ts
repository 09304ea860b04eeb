/*
 * Builds small sketches through the command line in throwaway home folders and judges the results
 * by exit code, messages, firmware bytes and the files left on disk. Several tests build
 * repeatedly into one folder and change a source in between, so their steps depend on the state
 * the earlier ones left. The first test needs `arduino-builder` and the AVR core's examples
 * installed on the system, as it compares both tools' output.
 */
import { globSync, mkdirSync, readFileSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { runProcess } from '@larkspan/system/runProcess.ts'
import { expect, test, vi } from 'vitest'
import { freshHome } from '../testing.ts'

// Five minutes for each test, since they run real compilers and some build many sketches.
vi.setConfig({ testTimeout: 300_000 })

const UNO = ['compile', '-b', 'arduino:avr:uno']
const EMPTY = 'void setup() {}\nvoid loop() {}\n'

test("the core's examples give the same firmware as arduino-builder", async () => {
  const { home, cli } = freshHome({ 'reference/': '', 'cache/': '' })
  const examples = globSync('/usr/share/doc/arduino-core-avr/examples/**/*.ino')
  // A missing or different set of examples fails here, before fewer sketches than expected are
  // compared.
  expect(examples).toHaveLength(19)

  async function compare(example: string) {
    // The name keeps its ending, as in `Blink.ino`, because the firmware is called
    // `Blink.ino.hex`.
    const name = basename(example)
    const [ours, theirs] = [join(home, 'ours', name), join(home, 'reference', name)]
    mkdirSync(theirs)
    const runs = await Promise.all([
      cli(...UNO, '--build-path', ours, dirname(example)),
      runProcess('arduino-builder', [
        ...'-compile -fqbn arduino:avr:uno -ide-version 10607 -tools /usr/bin'.split(' '),
        ...'-hardware /usr/share/arduino/hardware -hardware /usr/share/arduino-builder'.split(' '),
        ...['-prefs', 'compiler.cpp.extra_flags=-DDECIMAL_DIG=__DECIMAL_DIG__'],
        ...['-build-path', theirs, '-build-cache', join(home, 'cache'), example],
      ]),
    ])
    expect(runs, name).toMatchObject([{ code: 0 }, { code: 0 }])
    expect(readFileSync(join(ours, `${name}.hex`), 'utf8'), name).toBe(
      readFileSync(join(theirs, `${name}.hex`), 'utf8'),
    )
  }
  await compare(examples.pop()!) // fills both caches with the core
  // Three workers empty the same array. `pop` runs without a pause between looking and taking, so
  // the 18 examples left are each built once.
  const compareRest = async () => {
    for (let example = examples.pop(); example; example = examples.pop()) await compare(example)
  }
  await Promise.all([compareRest(), compareRest(), compareRest()])
})

test('rebuilds exactly what a change touches, and names the original files in errors', async () => {
  // Spaces, quotes, `$`, `#` and letters beyond ASCII in the path test the quoting in recipes,
  // dependency files and line markers.
  const sketch = `我的 #1 $ 'a'/S`
  const { home, cli } = freshHome({
    [`${sketch}/S.ino`]: '\ufeff#include "a.h"\nvoid setup() { later(); }\nvoid loop() {}',
    [`${sketch}/tab.ino`]: 'void later() { PORTB = a() + b(); }',
    [`${sketch}/a.h`]: 'int a(); int b();',
    [`${sketch}/a.cpp`]: '#include "a.h"\nint a() { return 1; }',
    [`${sketch}/src/b.cpp`]: 'int b() { return 2; }',
  })
  const compile = () => cli(...UNO, '-v', '--build-path', join(sketch, '..', 'out'), sketch)
  // The verbose log shows a command only when it is run, so the names after `-o` tell what was
  // made anew: `-o /x/out/sketch/a.cpp.o` gives `a.cpp.o`.
  const made = async () =>
    [...(await compile()).stdout.matchAll(/ -o .*?([\w.]+\.(?:o|elf))\b/g)].map(([, file]) => file)
  const save = (file: string, text: string) => writeFileSync(join(home, sketch, file), text)

  expect(await compile()).toMatchObject({ code: 0, stdout: expect.stringContaining('Sketch uses') })
  expect(await made()).toEqual([])
  // Only the order of the declarations changes, yet both files that include the header are
  // compiled again. `b.cpp` does not include it and keeps its object.
  save('a.h', 'int b(); int a();')
  expect(await made()).toEqual(['S.ino.cpp.o', 'a.cpp.o', 'S.ino.elf'])

  save('tab.ino', '\nvoid later() { nope(); b(); }')
  expect((await compile()).stderr).toContain(
    `${join(home, sketch)}/tab.ino:2:21: error: 'nope' was not declared`,
  )
  // A rename leaves the number of files unchanged, so the build folder is not emptied. The copy of
  // `a.cpp` from before is still compiled beside `renamed.cpp`, and `a()` exists twice.
  renameSync(join(home, sketch, 'a.cpp'), join(home, sketch, 'renamed.cpp'))
  save('tab.ino', 'void later() { b(); }')
  expect((await compile()).stderr).toContain('multiple definition of `a()')
  // Now the number of files changes and the folder is emptied. The second `a()` is gone with it,
  // and only the call of `b()` in the tab lacks a definition.
  rmSync(join(home, sketch, 'src/b.cpp'))
  expect(await compile()).toMatchObject({
    code: 1,
    stderr: expect.stringContaining('undefined reference to `b()'),
  })
})

test("an object that is newer than a library's source is kept, whatever the source holds", async () => {
  const { home, cli } = freshHome({
    'S/S.ino': '#include <Two.h>\nvoid setup() { two(); }\nvoid loop() {}',
    'libraries/Two/Two.h': 'void two();',
    'libraries/Two/Two.cpp': 'void two() {}',
  })
  const compile = () => cli(...UNO, `--libraries=${home}/libraries`, `--build-path=${home}/out`, `${home}/S`)
  expect(await compile()).toMatchObject({ code: 0 })
  const source = join(home, 'libraries/Two/Two.cpp')
  writeFileSync(source, 'broken')
  // One second after 1970 is older than the object, so the broken text is never compiled. The
  // present time below makes the object stale, and the same text fails.
  utimesSync(source, 1, 1)
  expect(await compile()).toMatchObject({ code: 0 })
  utimesSync(source, new Date(), new Date())
  expect(await compile()).toMatchObject({ code: 1 })
})

test('inactive branches bring neither prototypes nor libraries, and other encodings pass unchanged', async () => {
  // `esp_text` is unknown on this board, so a prototype for the first `show` would not compile.
  // `later` is called before its definition and does need one.
  const source = `
#ifdef ESP32
#include <Foreign.h>
void show(esp_text text) {
#else
#include <Wire.h>
void show(const char *text) {
#endif
  Wire.print(text);
}
void setup() { show("\xc4\xe3\xba\xc3"); later(); }
void loop() {}
void later() {}`
  // Written as latin1, the four characters of the string become the bytes C4 E3 BA C3, which are
  // not valid UTF-8. Reading the sketch as UTF-8 anywhere on the way would replace them.
  const { home, cli } = freshHome({
    'S/S.ino': Buffer.from(source, 'latin1'),
    'Arduino/libraries/Foreign/Foreign.h': '',
    'Arduino/libraries/Foreign/Foreign.cpp': '#error not for this board',
  })
  expect(await cli(...UNO, '--build-path', 'out', 'S')).toMatchObject({ code: 0, stderr: '' })
  expect(readFileSync(join(home, 'out/S.ino.elf'), 'latin1')).toContain('\xc4\xe3\xba\xc3')
})

test('two builds in one folder take turns, and a sketch that is too big fails', async () => {
  const { cli } = freshHome({
    'S/S.ino':
      'const char big[31000] PROGMEM = {1};\nvoid setup() { PORTB = pgm_read_byte(big + PINB); }\nvoid loop() {}',
  })
  // Without a build path both take the folder derived from the sketch's path, though their boards
  // differ. The 31000 bytes fit the Uno and exceed what the Nano allows.
  const [uno, small] = await Promise.all([cli(...UNO, 'S'), cli('compile', '-b', 'arduino:avr:nano', 'S')])
  expect(uno.code).toBe(0)
  expect(small).toMatchObject({ code: 1, stderr: expect.stringContaining('text section exceeds') })
})

test('the compilation database has the merged source and no tab', async () => {
  const { home, cli } = freshHome({ 'S/S.ino': `#include <SPI.h>\n${EMPTY}` })
  await cli(...UNO, '--only-compilation-database', '--build-path', 'out', 'S')
  const [first] = JSON.parse(readFileSync(join(home, 'out/compile_commands.json'), 'utf8'))
  expect(first.file).toBe(join(home, 'out/sketch/S.ino.cpp'))
  expect(first.arguments).toEqual(
    expect.arrayContaining(['-mmcu=atmega328p', expect.stringMatching(/^-I.*SPI\/src$/)]),
  )
  // The sources are written and the commands listed, but nothing is compiled.
  expect(globSync('out/**/*.o', { cwd: home })).toEqual([])
})

test("every example of the index's libraries builds, also for a board that borrows its core", async () => {
  const { home, cli } = freshHome({
    'S/S.ino':
      '#include <MovingAverage.h>\nMovingAverage<4> mean;\nvoid setup() { PORTB = mean.add(PINB); }\nvoid loop() {}',
  })
  await cli('lib', 'install', 'Servo', 'Debounce', 'MovingAverage')
  await cli('core', 'install', 'larkspan:avr')
  for (const sketch of ['S', ...globSync('Arduino/libraries/*/examples/*', { cwd: home })])
    expect(await cli('compile', '-b', 'larkspan:avr:bare328:clock=internal', sketch)).toMatchObject({
      code: 0,
    })
})

test("an interrupt handler builds beside conditional code, and no library hides a system's header", async () => {
  // `ISR(...) {}` looks like a function but is a macro and must not get a prototype. The library's
  // `limits.h` would stop the build if it were taken for the compiler's own.
  const { cli } = freshHome({
    'S/S.ino': `#include <limits.h>\n#if 1\nint most = INT_MAX;\n#endif\n${EMPTY}ISR(TIMER1_COMPA_vect) {}\n`,
    'Arduino/libraries/Other/limits.h': '#error not this one',
  })
  expect(await cli(...UNO, 'S')).toMatchObject({ code: 0, stderr: '' })
})
