import type { CapabilityId, PluginManifest } from '@larkspan/core/types/plugin.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, onTestFinished, test } from 'vitest'
import { ptyKill, ptyWrite } from '../../workspace/terminal/pty.ts'
import { addPlugin, freshProfile } from '../plugins/testing/freshProfile.ts'
import { isLent } from '../serial/portLoans.ts'
import { runCapability } from './runCapability.ts'

const cli = (script: string) => ({
  transport: 'cli' as const,
  command: ['sh', '-c', script, '{projectPath}'],
})

/** The steps of one build, in a project that this plugin builds. */
function buildWith(capabilities: PluginManifest['capabilities']) {
  freshProfile()
  onTestFinished(ptyKill)
  addPlugin('esp', { capabilities })
  const descriptor = JSON.stringify({ version: 1, projectType: 'firmware', toolchain: 'esp' })
  const projectPath = tempFolder({ '.pelorand.json': descriptor, firmware: 'old' })
  const scope = { workspacePath: '', projectPath, fqbn: '', port: 'COM3' }
  const build = { buildId: projectPath, projectPath }
  return (step: CapabilityId) =>
    runCapability(
      step,
      { projectPath },
      { scope, build, trusted: true, signal: new AbortController().signal },
    )
}

test.each([
  ['new', { ok: true, text: expect.stringContaining('writing new') }],
  ['', { ok: false, error: expect.stringContaining('3') }],
])('an upload waits for the compile in the terminal, and needs its success: "%s"', async (typed, answer) => {
  const run = buildWith({
    compile: { ...cli('read name; [ "$name" ] || exit 3; echo "$name" > "$0/firmware"'), pty: true },
    upload: cli('echo "writing $(cat "$0/firmware")"'),
  })
  expect(await run('compile')).toMatchObject({ ok: true, inTerminal: true })
  const upload = run('upload')
  ptyWrite(`${typed}\r`)
  expect(await upload).toMatchObject(answer)
})

test('an upload in the terminal has its port to itself until it ends, or the next one begins', async () => {
  const run = buildWith({ upload: { ...cli('read end'), pty: true } })
  for (const _ of ['first', 'next']) expect(await run('upload')).toMatchObject({ inTerminal: true })
  expect(isLent('COM3')).toBe(true)
  ptyWrite('\r')
  await expect.poll(() => isLent('COM3')).toBe(false)
})
