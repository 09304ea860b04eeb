import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, onTestFinished, test } from 'vitest'
import { ptyKill, ptyWrite } from '../../workspace/terminal/pty.ts'
import { addPlugin, freshProfile } from '../plugins/testing/freshProfile.ts'
import { runCapability } from './runCapability.ts'

test.each([
  ['new', { ok: true, text: expect.stringContaining('writing new') }],
  ['', { ok: false, error: expect.stringContaining('3') }],
])(
  'an upload waits for the compile that runs in the terminal, and builds on its outcome: "%s"',
  async (typed, answer) => {
    freshProfile()
    onTestFinished(ptyKill)
    const cli = (script: string) => ({
      transport: 'cli' as const,
      command: ['sh', '-c', script, '{projectPath}'],
    })
    const compile = { ...cli('read name; [ "$name" ] || exit 3; echo "$name" > "$0/firmware"'), pty: true }
    addPlugin('esp', { capabilities: { compile, upload: cli('echo "writing $(cat "$0/firmware")"') } })
    const projectPath = tempFolder({
      '.pelorand.json': JSON.stringify({ version: 1, projectType: 'firmware', toolchain: 'esp' }),
      firmware: 'old',
    })
    const scope = { workspacePath: '', projectPath, fqbn: '', port: '' }
    const build = { buildId: `build ${typed}`, projectPath }
    const run = (step: 'compile' | 'upload') =>
      runCapability(
        step,
        { projectPath },
        { scope, build, trusted: true, signal: new AbortController().signal },
      )

    expect(await run('compile')).toMatchObject({ ok: true, inTerminal: true })
    const upload = run('upload')
    ptyWrite(`${typed}\r`)
    expect(await upload).toMatchObject(answer)
  },
)
