import type { Texts } from '../lookup.ts'

export const simulatorMessages = {
  'sim.circuitFaults': ['电路中有这些错误：', 'The circuit has these faults:'],
  'sim.moreCircuitFaults': ['……还有 {count} 条', '… {count} more'],
  'sim.err.noBuild': [
    '项目里还没有 build/ 目录（先编译一次）',
    'No build/ directory yet — compile once first',
  ],
  'sim.err.noHex': ['build/ 里没有 .hex（先编译一次）', 'No .hex in build/ — compile once first'],
  'sim.err.onlyBin': [
    'build/ 里只有 {names}，没有可仿真的 Intel HEX（当前仿真只支持 AVR 的 .hex）',
    'build/ has only {names} — no simulatable Intel HEX (AVR .hex only)',
  ],
  'sim.err.tooLarge': [
    '固件过大（{mb} MB），仿真只支持 8 MB 以内的 .hex',
    'Firmware too large ({mb} MB); simulation supports .hex up to 8 MB',
  ],
  'sim.err.notHex': [
    '固件不是 Intel HEX 格式（仿真只支持 AVR 编译出的 .hex）',
    'Firmware is not Intel HEX (only AVR .hex is supported)',
  ],
  'sim.record.noProject': ['没有项目路径', 'No project path'],
  'sim.record.badPath': ['固件路径不合法：{path}', 'Not a valid firmware path: {path}'],
  'sim.record.emptyPath': ['(空)', '(empty)'],
  'sim.record.outsideBuild': ['固件路径越界（只允许 build/ 下的产物）', 'The firmware lies outside build/'],
  'sim.record.noFirmware': [
    '固件文件不存在或为空（先编译一次）',
    'The firmware file is missing or empty — compile once first',
  ],
  'sim.record.stale': [
    '固件源码比 build/ 里的固件新（改完还没编译），本次运行没有记录。先编译一次再运行。',
    'The sources are newer than the firmware in build/, so this run was not recorded. Compile, then run again.',
  ],
  'sim.record.sourceless': [
    '固件的源码已经不在了，本次运行没有记录。',
    "The firmware's sources are gone, so this run was not recorded.",
  ],
  'sim.record.noHash': [
    '无法校验固件版本（没有提供哈希），本次运行没有记录',
    'The firmware could not be checked (no hash was given), so this run was not recorded',
  ],
  'sim.record.changed': [
    '固件或电路在运行后发生了变化（可能刚重新编译或改了 diagram.json），本次运行没有记录。重新运行一次即可。',
    'The firmware or the circuit has changed since the run began, so it was not recorded. Just run it again.',
  ],
  'sim.record.faulty': [
    '因为上面这些问题，本次运行不算证据',
    'Because of what is named above, this run is no evidence',
  ],
} satisfies Texts
