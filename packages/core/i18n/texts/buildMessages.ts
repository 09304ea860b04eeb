import type { Texts } from '../lookup.ts'

export const buildMessages = {
  'ai.progress.compiling': ['正在编译...', 'Compiling…'],
  'ai.progress.compileDone': ['编译完成', 'Compiled'],
  'ai.progress.compileFailed': ['编译失败', 'Compile failed'],
  'ai.progress.uploading': ['正在上传...', 'Uploading…'],
  'ai.progress.uploadDone': ['上传完成', 'Uploaded'],
  'ai.progress.uploadFailed': ['上传失败', 'Upload failed'],
  'build.noBoard': [
    'No board selected. Please select a board first.',
    'No board selected. Please select a board first.',
  ],
  'build.projectNotFound': ['Project path not found: {path}', 'Project path not found: {path}'],
  'build.invalidBoard': [
    '无效 FQBN「{fqbn}」——应为 vendor:arch:board 格式（如 arduino:avr:uno），不是板子显示名。请先用 select_board 选择板子（会自动设置标准 FQBN），再编译（fqbn 可省略）。',
    'Invalid FQBN "{fqbn}": a board’s id has the form vendor:arch:board (such as arduino:avr:uno) and is not its display name. Select the board first (select_board sets the id), then compile.',
  ],
  'build.coreMissing': [
    '所需核心安装失败，无法编译。请查看编译输出。{reason}',
    'The board’s core could not be installed, so nothing was compiled. {reason}',
  ],
  'build.started': ['>>> {by}Compiling {folder} for {fqbn} <<<', '>>> {by}Compiling {folder} for {fqbn} <<<'],
  'build.optionDropped': [
    '>>> 该板卡的核心不认识板卡选项 "{name}"，已移除，重新编译 <<<',
    '>>> The board’s core does not know the board option "{name}": removed it, compiling again <<<',
  ],
  'build.again': [
    '>>> 部分编译结果已过时，已移除，重新编译 <<<',
    '>>> Some of what was compiled earlier was out of date: removed it, compiling again <<<',
  ],
  'build.flagsRefused': [
    '未编译：以下参数可以启动其它程序，且未获允许。\n{flags}',
    'Nothing was compiled: these flags can start other programs, and were not allowed.\n{flags}',
  ],
  'build.notConnected': [
    'arduino-cli 守护进程未连接（请检查插件后端状态）。',
    'The arduino-cli daemon is not connected (check the plugin’s backend).',
  ],
  'build.connectionLost': [
    '编译途中与 arduino-cli 的连接断开，请重新编译。',
    'The connection to arduino-cli was lost during the compilation. Compile again.',
  ],
  'build.cancelled': ['编译已取消', 'Compilation cancelled'],
  'build.cancelledByUser': [
    '用户取消了这次操作。除非用户要求，不要重新开始。',
    'The user cancelled this. Do not start it again unless they ask.',
  ],
  'build.timedOut': ['编译超时（120s），已终止', 'The compilation timed out after 120 s and was stopped'],
  'build.silent': [
    '编译已有 20 分钟没有任何输出，已终止',
    'The compilation said nothing for 20 minutes and was stopped',
  ],
  'firmware.noPathCheck': [
    '未配置项目路径校验，跳过固件产物复制',
    'The firmware was not copied: the project’s path cannot be checked',
  ],
  'firmware.pathRefused': [
    '项目路径不在允许范围内，跳过固件产物复制',
    'The firmware was not copied: the project lies outside the allowed folders',
  ],
  'firmware.copied': ['已复制固件产物到 build/（{count} 个）', 'Copied {count} firmware file(s) to build/'],
  'firmware.copiedFromCache': [
    '已复制固件产物到 build/（{count} 个，缓存命中，取的是构建目录里最新的一组）',
    'Copied {count} firmware file(s) to build/ (from the cache: the newest set in the build folder)',
  ],
  'build.leftOut': [
    '[… 输出太长，此处省略 {count} 行 …]',
    '[… the output is long: {count} line(s) left out here …]',
  ],
  'firmware.skipped': ['固件产物跳过 {count} 个（{list}）', 'Skipped {count} firmware file(s) ({list})'],
  'firmware.skip.noProject': ['缺少构建目录或项目路径', 'no build folder or no project path'],
  'firmware.skip.folderGone': [
    '构建目录不存在（daemon 可能已清理）',
    'the build folder does not exist; the daemon may have removed it',
  ],
  'firmware.skip.notFolder': ['构建路径不是目录', 'the build path is not a folder'],
  'firmware.skip.sameFolder': [
    '构建目录已经是项目 build/，无需复制',
    'the build folder is the project’s build/ already',
  ],
  'firmware.skip.tooMany': ['固件文件超过上限（{count} 个）', 'more than {count} firmware file(s)'],
  'firmware.skip.tooBig': ['单文件超过上限（{megabytes}MB）', 'larger than {megabytes} MB'],
  'firmware.skip.tooMuch': ['总大小超过上限（{megabytes}MB）', 'more than {megabytes} MB in all'],
  'firmware.skip.failed': ['复制失败：{reason}', 'could not be copied: {reason}'],
  'export.incomplete': ['Project path and FQBN required', 'Project path and FQBN required'],
  'export.otherToolchain': [
    '导出已编译二进制仅支持 Arduino CLI 工具链（当前工具链：{name}）',
    'Only the Arduino CLI toolchain can export a compiled binary (this project uses {name})',
  ],
  'export.noCli': [
    '未找到 arduino-cli，无法导出已编译二进制（请安装或启用 Arduino CLI 工具链插件）',
    'arduino-cli was not found, so the binary cannot be exported. Install or enable the Arduino CLI toolchain plugin.',
  ],
  'upload.noBoard': ['No board selected.', 'No board selected.'],
  'upload.noPort': ['No port selected.', 'No port selected.'],
  'upload.invalidBoard': [
    '无效 FQBN「{fqbn}」——应为 vendor:arch:board 格式（如 arduino:avr:uno），不是板子显示名。请先用 select_board 选择板子（会自动设置标准 FQBN），再上传（fqbn 可省略）。',
    'Invalid FQBN "{fqbn}": a board’s id has the form vendor:arch:board (such as arduino:avr:uno) and is not its display name. Select the board first (select_board sets the id), then upload.',
  ],
  'upload.started': ['>>> {by}Uploading to {port}... <<<', '>>> {by}Uploading to {port}... <<<'],
  'upload.portGone': [
    '{port} 在上传途中断开。请重新插好开发板，再上传一次。',
    '{port} went away during the upload. Plug the board in and upload again.',
  ],
  'upload.tryOldBootloader': [
    '请先把「{option}」改成「{value}」再上传：许多 Nano 需要它。',
    'First set “{option}” to “{value}” and upload again: many Nanos need it.',
  ],
  'upload.noAnswer': [
    '开发板没有应答。连接的真的是「{board}」吗？',
    'The board did not answer. Is it really this one: {board}?',
  ],
  'upload.timedOut': ['上传超时，已终止', 'The upload timed out and was stopped'],
} satisfies Texts
