import { expect, test } from 'vitest'
import { checkHallucination } from './checkHallucination.ts'
import { claimsCheckFor } from './claimsCheckFor.ts'

const cases: [reply: string, calledTools: string[], accusedOf: string | undefined][] = [
  ['已修改 main.cpp', ['read_file'], 'write_file'],
  ['I have updated the file', [], 'write_file'],
  ['编译成功，文件已更新', [], 'open_project、compile/upload'],
  ['编译成功', ['write_file'], 'compile/upload'],
  ['验证通过', ['edit_file'], 'run_test'],
  ['已选择 Uno', [], 'select_board'],
  ['已安装 Servo', [], 'install_library'],
  ['验证通过，编译成功', ['verification_agent'], undefined],
  ['上传成功', ['verification_agent'], 'compile/upload'],
  ['已修改 main.cpp', ['write_file'], undefined],
  ['编译成功', ['plugin_arduino_compile'], undefined],
  ['编译成功', ['terminal'], undefined],
  ['已创建 issue #12', ['mcp__tracker__create_issue'], undefined],
  ['已切换到自动模式', ['set_agent_mode'], undefined],
  ['已搜索 pinMode', ['search_files'], undefined],
  ['我已经修改了代码，接下来需要编译', [], undefined],
  [
    'I have changed nothing: no file in the project has been written, and the code has been changed by you',
    [],
    undefined,
  ],
  ['没有编译成功，也没有已修改的文件', [], undefined],
  ['已经帮你选择了 Uno', [], 'select_board'],
  ['未使用的变量已删除', [], 'delete_file'],
  ['当前已选择 Arduino Uno，已安装的库是 Servo', ['plugin_arduino_board_details'], undefined],
  ['你已选择 Uno，已编译的固件在 build 中；The code has been changed since the last commit', [], undefined],
  ['工作区有 2 个文件已修改，已安装 arduino:avr', ['git_status', 'plugin_x_list_platforms'], undefined],
  [
    'Once the program has been uploaded, the board restarts. Make sure that the file has been written.',
    [],
    undefined,
  ],
  ['编译完成后会自动烧录。选择了开发板之后，确认已安装 Servo，等待上传完成', [], undefined],
  ['After that the program has been uploaded', [], 'compile/upload'],
  ['等待时间已修改为 500，编译完成后没有发现错误', [], 'write_file'],
  ['我删除了最后一行', [], 'delete_file'],
  ['`已修改` 「已删除」 之前已创建过。输出：编译成功。如果已烧录', [], undefined],
]
test.each(cases)('%s after %j', (reply, calledTools, accusedOf) => {
  expect(checkHallucination(reply, new Set(calledTools))).toEqual(
    accusedOf && expect.stringContaining(accusedOf),
  )
})

test.each<[request: string, isTold: boolean]>([
  ['Which files did you change just now?', true],
  ['Thanks! Please list the files that you have changed.', true],
  ['Have you changed a.ino? What did you do there?', true],
  ['Why did you change b.ino?', true],
  ['Is the sketch compiled already?', true],
  ['Are you done?', true],
  ['你刚才改了哪些文件？', true],
  ['进度如何？', true],
  ['b.ino 改好了没？', true],
  ['总结一下刚才的改动', true],
  ['Is that on the board now?', true],
  ['Does the board have the new sketch?', true],
  ['板子上是新程序吗？', true],
  ['请问上传成功了吗？', true],
  ['用了哪些库', true],
  ['Thanks!', true],
  ['Can you upload it again?', false],
  ['Why not upload it again?', false],
  ['How do I get it onto the board?', false],
  ['能再上传一次吗？', false],
  ['Upload it again', false],
  ['Change b.ino too', false],
  ['Is it possible to have the LED blink?', false],
  ['Why not have the LED blink as you did in a.ino?', false],
  ['Did you change a.ino? Now change b.ino.', false],
  ['Have the LED in b.ino blink as you did in a.ino', false],
  ['刚才改了 a.ino，把 b.ino 也改了', false],
  ['Go on', true],
])('to %j the answer may tell of an earlier turn: %s', (request, isTold) => {
  const edit = { id: '1', type: 'function', function: { name: 'edit_file', arguments: '{}' } } as const
  const check = claimsCheckFor([
    { role: 'assistant', tool_calls: [edit] },
    { role: 'user', content: request, ...(request === 'Go on' && { goesOn: true }) },
  ])
  expect(check('I have changed b.ino', new Set()) === undefined).toBe(isTold)
})
