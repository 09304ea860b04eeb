import type { Texts } from '../lookup.ts'

export const serialMessages = {
  'monitor.notConnected': ['Monitor not connected', 'Monitor not connected'],
  'ai.progress.serialLogOpened': ['串口 {port} 日志已开启', 'Serial log for {port} opened'],
  'serial.lent': [
    '串口 {port} 正在烧录，请稍后再连接',
    '{port} is being uploaded to; connect when that is done',
  ],
  'serialLog.nothingYet': [
    '串口 {port} 正在记录，还没有收到任何内容。过一会儿再读。',
    'The log of {port} is running, but nothing has come yet. Read it again in a moment.',
  ],
  'serialLog.paused': [
    '>>> 烧录需占用串口 {port}，已暂停后台串口日志，烧录完成后自动恢复 <<<',
    '>>> The upload needs {port}: the background serial log is paused until it is done <<<',
  ],
  'serialLog.resumed': [
    '>>> 已恢复串口 {port} 后台串口日志 <<<',
    '>>> The background serial log of {port} goes on <<<',
  ],
  'crash.noLines': ['暂无日志可分析。请先连接串口并复现崩溃。', '暂无日志可分析。请先连接串口并复现崩溃。'],
  'crash.none': [
    '日志中未识别到已知崩溃特征（Guru Meditation / HardFault / panic / 断言 / 段错误 / 栈溢出 / 看门狗 / 内存不足）。',
    '日志中未识别到已知崩溃特征（Guru Meditation / HardFault / panic / 断言 / 段错误 / 栈溢出 / 看门狗 / 内存不足）。',
  ],
  'crash.found': ['识别到 {n} 处崩溃特征：', '识别到 {n} 处崩溃特征：'],
  'crash.match': [
    '{n}. 【{name}】\n   诊断：{diagnosis}\n   相关日志：',
    '{n}. 【{name}】\n   诊断：{diagnosis}\n   相关日志：',
  ],
  'crash.guru.name': ['ESP32 Guru Meditation', 'ESP32 Guru Meditation'],
  'crash.guru.diagnosis': [
    'ESP32 内核崩溃（Guru Meditation Error）。查看下方 Backtrace 行定位崩溃地址，用 addr2line / ESP-IDF 工具把地址反解为函数名。常见原因：空指针解引用、栈溢出、内存越界写。',
    'ESP32 内核崩溃（Guru Meditation Error）。查看下方 Backtrace 行定位崩溃地址，用 addr2line / ESP-IDF 工具把地址反解为函数名。常见原因：空指针解引用、栈溢出、内存越界写。',
  ],
  'crash.backtrace.name': ['ESP32 Backtrace', 'ESP32 Backtrace'],
  'crash.backtrace.diagnosis': [
    'ESP32 崩溃回溯（Backtrace）。把 `0x400d1234: 0x...` 地址逐一反解为函数名即可定位崩溃点。',
    'ESP32 崩溃回溯（Backtrace）。把 `0x400d1234: 0x...` 地址逐一反解为函数名即可定位崩溃点。',
  ],
  'crash.reset.name': ['ESP32 Reset Reason', 'ESP32 Reset Reason'],
  'crash.reset.diagnosis': [
    'ESP32 复位原因（rst:0x...）。其后的文字说明区分上电复位 / 软复位 / 看门狗 / 崩溃复位（panic）。',
    'ESP32 复位原因（rst:0x...）。其后的文字说明区分上电复位 / 软复位 / 看门狗 / 崩溃复位（panic）。',
  ],
  'crash.hardFault.name': ['CPU HardFault', 'CPU HardFault'],
  'crash.hardFault.diagnosis': [
    'CPU 硬件异常（HardFault / UsageFault / BusFault / MemManage）。常见原因：非法内存访问、未对齐访问、除零、栈溢出、访问外设寄存器地址错误。',
    'CPU 硬件异常（HardFault / UsageFault / BusFault / MemManage）。常见原因：非法内存访问、未对齐访问、除零、栈溢出、访问外设寄存器地址错误。',
  ],
  'crash.assertion.name': ['断言失败', '断言失败'],
  'crash.assertion.diagnosis': [
    '断言失败。assert 条件为假即触发，通常是状态/参数校验未通过。查看断言消息或所在源码行判断是哪种前置条件被违反。',
    '断言失败。assert 条件为假即触发，通常是状态/参数校验未通过。查看断言消息或所在源码行判断是哪种前置条件被违反。',
  ],
  'crash.panic.name': ['Panic', 'Panic'],
  'crash.panic.diagnosis': [
    '程序主动 panic（Rust panic / C++ terminate）。看 panic 消息定位触发点；Rust 会有 "panicked at 文件:行号"。',
    '程序主动 panic（Rust panic / C++ terminate）。看 panic 消息定位触发点；Rust 会有 "panicked at 文件:行号"。',
  ],
  'crash.segfault.name': ['段错误', '段错误'],
  'crash.segfault.diagnosis': [
    '段错误（非法内存访问）。检查指针/数组越界、释放后使用、空指针。',
    '段错误（非法内存访问）。检查指针/数组越界、释放后使用、空指针。',
  ],
  'crash.stack.name': ['栈溢出', '栈溢出'],
  'crash.stack.diagnosis': [
    '栈溢出。递归过深或栈上分配过大；可减小递归深度、把大数组移出栈、增大任务栈大小。',
    '栈溢出。递归过深或栈上分配过大；可减小递归深度、把大数组移出栈、增大任务栈大小。',
  ],
  'crash.watchdog.name': ['看门狗超时', '看门狗超时'],
  'crash.watchdog.diagnosis': [
    '看门狗超时复位。某任务长时间未让出 CPU（死循环 / 阻塞在无超时的等待），检查循环内是否缺失 delay/yield 或阻塞调用。',
    '看门狗超时复位。某任务长时间未让出 CPU（死循环 / 阻塞在无超时的等待），检查循环内是否缺失 delay/yield 或阻塞调用。',
  ],
  'crash.memory.name': ['内存不足', '内存不足'],
  'crash.memory.diagnosis': [
    '内存不足。检查动态分配泄漏、大块静态/堆分配、容器无上限增长。',
    '内存不足。检查动态分配泄漏、大块静态/堆分配、容器无上限增长。',
  ],
  'crash.heap.name': ['堆损坏', '堆损坏'],
  'crash.heap.diagnosis': [
    '堆损坏 / 释放错误（double free / 无效指针）。常见于内存越界写、释放后使用、重复释放。',
    '堆损坏 / 释放错误（double free / 无效指针）。常见于内存越界写、释放后使用、重复释放。',
  ],
} satisfies Texts
