/** In each test the thing that the run waits for never ends by itself, so the run can end only because of the Stop. */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Reply } from '@larkspan/model-server/script.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, onTestFinished, test } from 'vitest'
import { execCommand } from '../commands/execCommand.ts'
import { setHooksConfigSource } from '../hooks/toolHooks.ts'
import { call, inBothProtocols, type Setup, together } from '../testing/inBothProtocols.ts'

function stopButton() {
  let isPressed = false
  const press = () => {
    isPressed = true
  }
  return {
    isCancelled: () => isPressed,
    press,
    /** For a callback of the host that the Stop interrupts, and that takes no notice of it. */
    pressAndHang: () => new Promise<never>(press),
  }
}

/** A program that notes its process id and then never ends. */
function endlessProgram() {
  const folder = tempFolder({
    'endless.cjs': `require('fs').writeFileSync(__dirname + '/pid', String(process.pid)); setInterval(() => {}, 1000)`,
  })
  const pid = () => (existsSync(join(folder, 'pid')) ? Number(readFileSync(join(folder, 'pid'), 'utf8')) : 0)
  return { folder, path: join(folder, 'endless.cjs'), pid, hasStarted: () => pid() > 0 }
}

function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0)
    // An orphan that nobody has collected yet still has its id.
    return process.platform !== 'linux' || !readFileSync(`/proc/${pid}/stat`, 'utf8').includes(') Z ')
  } catch {
    return false
  }
}

const edit = call('edit_file')
const question = call('ask_user', {
  questions: [{ question: 'Pin?', options: [{ label: '9' }, { label: '13' }] }],
})
const threeDone = call('todo_write', { todos: Array(3).fill({ status: 'completed' }) })
const oldChat = ['user', 'assistant', 'user'] as const

type Case = [what: string, Reply, (button: ReturnType<typeof stopButton>) => Setup, steps: string[]]
const cases: Case[] = [
  [
    'the wait before a retry',
    { status: 429, error: 'Slow down', headers: { 'retry-after': '240' } },
    ({ press }) => ({ watch: ({ status }) => status === 'retrying' && press() }),
    [],
  ],
  ['a model call that ignores it', edit, ({ pressAndHang }) => ({ callModel: pressAndHang }), []],
  [
    'a confirmation',
    together(call('delete_file'), edit, call('read_file')),
    ({ pressAndHang }) => ({ awaitDecision: pressAndHang }),
    ['delete_file denied', 'edit_file interrupted'],
  ],
  [
    'a confirmation that the user gives in the same moment',
    call('delete_file'),
    ({ press }) => ({ awaitDecision: () => Promise.resolve({ action: 'approve' as const }).finally(press) }),
    [],
  ],
  [
    'the wait for the approval of a plan',
    call('submit_plan'),
    ({ pressAndHang }) => ({ awaitPlanApproval: pressAndHang }),
    [],
  ],
  [
    'a tool that ignores it',
    together(edit, edit),
    ({ pressAndHang }) => ({ tools: { edit_file: pressAndHang } }),
    ['edit_file running', 'edit_file interrupted'],
  ],
  [
    'the wait before a query is repeated',
    call('read_file'),
    ({ press }) => ({ tools: { read_file: () => Promise.resolve('Error: timeout').finally(press) } }),
    ['read_file running', 'read_file interrupted'],
  ],
  [
    'the verifier',
    threeDone,
    ({ pressAndHang }) => ({ runVerifier: pressAndHang }),
    ['todo_write running', 'todo_write done', 'verification_agent running', 'verification_agent interrupted'],
  ],
  [
    'the summary of a compaction',
    edit,
    ({ pressAndHang }) => ({
      messages: oldChat.map((role) => ({ role, content: 'word '.repeat(100) })),
      maxContextTokens: 100,
      summarize: pressAndHang,
    }),
    [],
  ],
  [
    'the last turn, before its summary is asked for',
    edit,
    ({ press }) => ({ maxTurns: 1, tools: { edit_file: () => Promise.resolve('edited').finally(press) } }),
    ['edit_file running', 'edit_file done'],
  ],
]

inBothProtocols((play) => {
  const stopped = { outcome: 'stopped', content: '已停止。' }

  test('a run that is stopped before its first turn calls nothing', async () => {
    const run = await play([edit], { isCancelled: () => true })
    expect([run.result.outcome, run.calls, run.executed]).toEqual(['stopped', [], []])
  })

  test.each(cases)('Stop during %s', async (_what, reply, setupWith, steps) => {
    const button = stopButton()
    const run = await play([reply], { ...setupWith(button), isCancelled: button.isCancelled })
    expect(run.result).toEqual(stopped)
    expect(run.events.at(-1)).toEqual({ content: '已停止。', done: true })
    expect(run.stepLog).toEqual(steps)
    expect(run.executed).toHaveLength(steps[0]?.endsWith('running') ? 1 : 0)
    expect(run.calls.length).toBeLessThan(2)
  })

  test.each(['answers', 'is silent'])('Stop while the model %s cuts the connection', async (state) => {
    const { isCancelled, press } = stopButton()
    function script(): Reply {
      if (state === 'answers')
        return { say: 'Let me think', wire: { breakOff: { afterPieces: 1, how: 'stall' } } }
      press()
      return { wire: { silent: true } }
    }
    const run = await play(script, {
      isCancelled,
      watch: press,
      afterwards: ({ requests }) => expect.poll(() => requests[0]?.closedEarly).toBe(true),
    })
    expect([run.result, run.events]).toEqual([stopped, [{ content: '已停止。', done: true }]])
  })

  test('Stop during a question', async () => {
    const { isCancelled, pressAndHang } = stopButton()
    const run = await play([question], { isCancelled, askUser: pressAndHang })
    expect([run.result, run.events]).toEqual([
      stopped,
      [{ content: '已停止，等待你的下一条指令。', done: true }],
    ])
    expect(run.steps.at(-1)).toMatchObject({ status: 'interrupted' })
  })

  test('what was done before a Stop is in the history, and the next run can send it', async () => {
    const { isCancelled, pressAndHang } = stopButton()
    const first = await play([together(call('read_file'), edit, call('terminal'))], {
      isCancelled,
      tools: { terminal: pressAndHang },
    })
    expect([first.result, first.toolTexts]).toEqual([stopped, ['edit_file ran']])
    const user = { role: 'user', content: 'Go on.' } as const
    const next = await play([{ say: 'Done.' }], { messages: [user, ...first.history, user] })
    expect(next.result.outcome).toBe('answered')
  })

  test('the results that come after the end of a stopped run are dropped, and waiting calls never start', async () => {
    const { isCancelled, press } = stopButton()
    const late = Promise.withResolvers<string>()
    const run = await play([together(...Array(7).fill(call('read_file')))], {
      isCancelled,
      tools: {
        read_file() {
          setImmediate(press)
          return late.promise
        },
      },
      async afterwards() {
        late.resolve('too late')
        await new Promise(setImmediate)
      },
    })
    expect(run.stepLog).toEqual([
      ...Array(5).fill('read_file running'),
      ...Array(5).fill('read_file interrupted'),
    ])
    expect([run.result, run.history, run.executed.length]).toEqual([stopped, [], 5])
  })

  test.each(['PreToolUse', 'PostToolUse', 'command'])('Stop ends the program of a %s', async (event) => {
    const { folder, path, pid, hasStarted: isCancelled } = endlessProgram()
    const hook = { name: 'slow', event, command: process.execPath, args: [path], timeoutMs: 600_000 }
    setHooksConfigSource(() => [hook])
    onTestFinished(() => setHooksConfigSource(() => []))
    const command = event === 'command' ? `"${process.execPath}" endless.cjs` : 'echo'
    const terminal = async () =>
      (await execCommand(command, { cwd: folder, timeoutMs: 600_000, isCancelled })).output

    const run = await play([call('terminal')], { isCancelled, tools: { terminal } })
    expect([run.result.outcome, run.events.at(-1)]).toEqual(['stopped', { content: '已停止。', done: true }])
    expect(run.executed).toHaveLength(event === 'PreToolUse' ? 0 : 1)
    await expect.poll(() => isRunning(pid())).toBe(false)
  })
})
