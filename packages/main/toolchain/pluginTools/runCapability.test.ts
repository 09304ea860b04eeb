/*
 * Runs short shell scripts through `runCapability` as the bindings of a throwaway plugin, and
 * checks the answer and the verdict on the build. `buildWith` sets up the profile, the plugin and
 * the project, and returns a function that runs one step; steps run through the same function
 * share one build, so that an upload can find the compile before it. A step in the terminal is
 * answered once it has begun, so the tests type into it to let it end.
 */
import type { CapabilityBinding, CapabilityId, PluginManifest } from '@larkspan/core/types/plugin.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, onTestFinished, test } from 'vitest'
import { say } from '../../base/say.ts'
import { ptyKill, ptyWrite } from '../../workspace/terminal/pty.ts'
import { addPlugin, freshProfile } from '../plugins/testing/freshProfile.ts'
import { isLent } from '../serial/portLoans.ts'
import { runCapability } from './runCapability.ts'

/**
 * With `sh -c`, the first argument after the script becomes `$0`, so a script reaches the
 * project's folder as `$0`.
 */
const cli = (script: string) => ({
  transport: 'cli' as const,
  command: ['sh', '-c', script, '{projectPath}'],
})

/** The steps of one build, in a project that this plugin builds. */
function buildWith(capabilities: PluginManifest['capabilities']) {
  freshProfile()
  // Registered before anything runs, so a script that still waits at `read` is ended even when the
  // test fails halfway.
  onTestFinished(ptyKill)
  addPlugin('esp', { capabilities })
  const descriptor = JSON.stringify({ version: 1, projectType: 'firmware', toolchain: 'esp' })
  // The firmware starts as `old`: an upload that did not wait for the compile would print `writing
  // old` and fail the first case.
  const projectPath = tempFolder({ '.pelorand.json': descriptor, firmware: 'old' })
  const scope = { workspacePath: '', projectPath, fqbn: '', port: 'COM3' }
  const build = { buildId: projectPath, projectPath }
  // Each step gets an abort signal of its own but the same `build`, which is what ties an upload
  // to its compile.
  return (step: CapabilityId) =>
    runCapability(
      step,
      { projectPath },
      { scope, build, trusted: true, signal: new AbortController().signal },
    )
}

// The typed text decides how the compile ends. `new` is written to the firmware file and the
// upload reads it back; an empty line makes the script exit with 3, and that code must show in the
// upload's error.
test.each([
  ['new', { ok: true, text: expect.stringContaining('writing new') }],
  ['', { ok: false, error: expect.stringContaining('3') }],
])('an upload waits for the compile in the terminal, and needs its success: "%s"', async (typed, answer) => {
  const run = buildWith({
    compile: { ...cli('read name; [ "$name" ] || exit 3; echo "$name" > "$0/firmware"'), pty: true },
    upload: cli('echo "writing $(cat "$0/firmware")"'),
  })
  // Answered as a success although the script still waits at `read`: this says only that it has
  // begun.
  expect(await run('compile')).toMatchObject({ ok: true, inTerminal: true })
  // Not awaited yet, since the compile ends only after the line below has typed its answer;
  // awaiting here would block the test.
  const upload = run('upload')
  ptyWrite(`${typed}\r`)
  expect(await upload).toMatchObject(answer)
})

/**
 * A message that belongs to no source file has an empty `file`.
 */
const because = (message: string) => ({ success: false, errors: [{ file: '', message }] })
/**
 * The complaint stands between lines that could be mistaken for it: a compiler flag that contains
 * `error` before it, and a general failure as the last line. The cases below expect the complaint
 * alone.
 */
const uploader = (complaint: string) =>
  cli(`echo 'avr-g++ -c -Wno-error=narrowing a.cpp
avrdude: Version 7.1
${complaint}
Error during Upload: Failed uploading: uploading error: exit status 1'; exit 1`)

// Each case ends its program in another way and names the evidence that must decide. The first
// prints `error: none` but exits with 0, so it counts as a success without errors; the exit code
// outweighs the words.
test.each<[what: string, step: CapabilityId, binding: CapabilityBinding, build: object]>([
  ['its exit code', 'compile', cli('echo "1 failed, error: none"'), { success: true, errors: [] }],
  [
    "the compiler's errors",
    'compile',
    cli('echo "main.c:2:40: error: no such pin"; exit 2'),
    { success: false, errors: [{ file: 'main.c', line: 2, message: 'no such pin' }] },
  ],
  [
    'its last line, where it has streamed its output',
    'compile',
    { ...cli('echo make; echo no rule; exit 2'), stream: true },
    { ...because('FAILED (exit 2): no rule'), outputLines: [] },
  ],
  [
    'its time limit',
    'compile',
    { ...cli('exec sleep 60'), timeoutMs: 1 },
    { success: false, obstacle: 'timedOut' },
  ],
  [
    'its output, where that has no end',
    'compile',
    { ...cli('exec yes'), stream: true },
    { success: false, obstacle: undefined, errors: [{ message: expect.stringContaining('64 MB') }] },
  ],
  [
    'a program that is missing',
    'compile',
    { transport: 'cli', command: ['/no/compiler'] },
    { success: false, obstacle: 'refused' },
  ],
  [
    'a board that is missing',
    'compile',
    { transport: 'internal', service: 'arduinoCli', method: 'compile' },
    { success: false, obstacle: 'noBoard' },
  ],
  [
    'its words, as the last resort',
    'compile',
    { transport: 'http', url: 'ftp://files' },
    because(say('http.scheme')),
  ],
  [
    'what avrdude has complained of',
    'upload',
    uploader('avrdude error: cannot open port COM3'),
    because('avrdude error: cannot open port COM3'),
  ],
  [
    'what dfu-util has complained of',
    'flash',
    uploader('dfu-util: No DFU capable USB device available'),
    { ...because('dfu-util: No DFU capable USB device available'), operation: 'upload' },
  ],
])('the end of a build is known by %s', async (_what, step, binding, build) => {
  // Only the step under test is declared and run. An upload with no compile before it in its build
  // therefore has to go ahead.
  expect((await buildWith({ [step]: binding })(step)).build).toMatchObject(build)
})

test('an upload in the terminal has its port to itself until it ends, or the next one begins', async () => {
  const run = buildWith({ upload: { ...cli('read end'), pty: true } })
  // The second upload begins while the first still waits at `read`, and must be answered like the
  // first instead of being refused for a busy port.
  for (const _ of ['first', 'next']) expect(await run('upload')).toMatchObject({ inTerminal: true })
  // The first upload has been displaced by now; its end must not release the port that the second
  // one holds.
  expect(isLent('COM3')).toBe(true)
  ptyWrite('\r')
  // Polled, because the script ends some time after the key press.
  await expect.poll(() => isLent('COM3')).toBe(false)
})
