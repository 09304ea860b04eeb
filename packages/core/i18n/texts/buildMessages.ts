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
    '无效 FQBN「{fqbn}」——应为 vendor:arch:board 格式（如 arduino:avr:uno），不是板子显示名。请先用 select_board 选择板子（会自动设置标准 FQBN），再编译（fqbn 可省略）。',
  ],
  'build.coreMissing': [
    '所需核心安装失败，无法编译。请查看编译输出。',
    '所需核心安装失败，无法编译。请查看编译输出。',
  ],
  'build.started': [
    '>>> AI Agent: Compiling {folder} for {fqbn} <<<',
    '>>> AI Agent: Compiling {folder} for {fqbn} <<<',
  ],
  'build.notConnected': [
    'arduino-cli 守护进程未连接（请检查插件后端状态）。',
    'arduino-cli 守护进程未连接（请检查插件后端状态）。',
  ],
  'build.cancelled': ['编译已取消', '编译已取消'],
  'build.timedOut': ['编译超时（120s），已终止', '编译超时（120s），已终止'],
  'firmware.noPathCheck': ['未配置项目路径校验，跳过固件产物复制', '未配置项目路径校验，跳过固件产物复制'],
  'firmware.pathRefused': [
    '项目路径不在允许范围内，跳过固件产物复制',
    '项目路径不在允许范围内，跳过固件产物复制',
  ],
  'firmware.copied': ['已复制固件产物到 build/（{count} 个）', '已复制固件产物到 build/（{count} 个）'],
  'firmware.copiedFromCache': [
    '已复制固件产物到 build/（{count} 个，缓存命中，取的是构建目录里最新的一组）',
    '已复制固件产物到 build/（{count} 个，缓存命中，取的是构建目录里最新的一组）',
  ],
  'firmware.skipped': ['固件产物跳过 {count} 个（{list}）', '固件产物跳过 {count} 个（{list}）'],
  'firmware.skip.noProject': ['缺少构建目录或项目路径', '缺少构建目录或项目路径'],
  'firmware.skip.folderGone': ['构建目录不存在（daemon 可能已清理）', '构建目录不存在（daemon 可能已清理）'],
  'firmware.skip.notFolder': ['构建路径不是目录', '构建路径不是目录'],
  'firmware.skip.sameFolder': ['构建目录已经是项目 build/，无需复制', '构建目录已经是项目 build/，无需复制'],
  'firmware.skip.tooMany': ['固件文件超过上限（{count} 个）', '固件文件超过上限（{count} 个）'],
  'firmware.skip.tooBig': ['单文件超过上限（{megabytes}MB）', '单文件超过上限（{megabytes}MB）'],
  'firmware.skip.tooMuch': ['总大小超过上限（{megabytes}MB）', '总大小超过上限（{megabytes}MB）'],
  'firmware.skip.failed': ['复制失败：{reason}', '复制失败：{reason}'],
  'export.incomplete': ['Project path and FQBN required', 'Project path and FQBN required'],
  'export.otherToolchain': [
    '导出已编译二进制仅支持 Arduino CLI 工具链（当前工具链：{name}）',
    '导出已编译二进制仅支持 Arduino CLI 工具链（当前工具链：{name}）',
  ],
  'export.noCli': [
    '未找到 arduino-cli，无法导出已编译二进制（请安装或启用 Arduino CLI 工具链插件）',
    '未找到 arduino-cli，无法导出已编译二进制（请安装或启用 Arduino CLI 工具链插件）',
  ],
  'upload.noBoard': ['No board selected.', 'No board selected.'],
  'upload.noPort': ['No port selected.', 'No port selected.'],
  'upload.invalidBoard': [
    '无效 FQBN「{fqbn}」——应为 vendor:arch:board 格式（如 arduino:avr:uno），不是板子显示名。请先用 select_board 选择板子（会自动设置标准 FQBN），再上传（fqbn 可省略）。',
    '无效 FQBN「{fqbn}」——应为 vendor:arch:board 格式（如 arduino:avr:uno），不是板子显示名。请先用 select_board 选择板子（会自动设置标准 FQBN），再上传（fqbn 可省略）。',
  ],
  'upload.started': ['>>> AI Agent: Uploading to {port}... <<<', '>>> AI Agent: Uploading to {port}... <<<'],
  'upload.portGone': [
    '{port} 在上传途中断开。请重新插好开发板，再上传一次。',
    '{port} went away during the upload. Plug the board in and upload again.',
  ],
  'upload.timedOut': ['上传超时，已终止', '上传超时，已终止'],
} satisfies Texts
