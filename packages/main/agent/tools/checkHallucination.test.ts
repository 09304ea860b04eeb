import { expect, test } from 'vitest'
import { checkHallucination } from './checkHallucination.ts'

const cases: [reply: string, calledTools: string[], accusedOf: string | undefined][] = [
  ['已修改 main.cpp', ['read_file'], 'write_file'],
  ['I have updated the file', [], 'write_file'],
  ['编译成功，文件已更新', [], 'open_project、compile/upload'],
  ['编译成功', ['write_file'], 'compile/upload'],
  ['验证通过', ['edit_file'], 'run_test'],
  ['已选择 Uno', [], 'select_board'],
  ['已安装 Servo', [], 'install_library'],
  ['已修改 main.cpp', ['write_file'], undefined],
  ['编译成功', ['plugin_arduino_compile'], undefined],
  ['编译成功', ['terminal'], undefined],
  ['已创建 issue #12', ['mcp__tracker__create_issue'], undefined],
  ['已切换到自动模式', ['set_agent_mode'], undefined],
  ['已搜索 pinMode', ['search_files'], undefined],
  ['我已经修改了代码，接下来需要编译', [], undefined],
  ['`已修改` 「已删除」 之前已创建过。输出：编译成功。如果已烧录', [], undefined],
]
test.each(cases)('%s after %j', (reply, calledTools, accusedOf) => {
  expect(checkHallucination(reply, new Set(calledTools))).toEqual(
    accusedOf && expect.stringContaining(accusedOf),
  )
})
