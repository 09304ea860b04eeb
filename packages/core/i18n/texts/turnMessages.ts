import type { Texts } from '../lookup.ts'

export const turnMessages = {
  'turn.noProvider': ['尚未配置 AI 模型，请到 设置 → 模型 添加', 'No AI provider configured'],
  'turn.modelFailed': ['模型调用失败：{reason}', 'The model call failed: {reason}'],
  'turn.accountFailed': ['账号通道调用失败：{reason}', 'The call through the account failed: {reason}'],
  'turn.noModel': [
    '没有可用的模型 —— 到右侧 AI 面板或 设置 → 模型 里选一个可用的模型。',
    'No model is available. Choose one in the AI panel or in Settings → Models.',
  ],
  'turn.needsAccount': [
    '这个模型要走账号通道，但当前没有登录账号 —— 请先登录，或改选一个本机配置了 Key 的模型。',
    'This model needs the account, and nobody is signed in. Sign in, or choose a model with a key of your own.',
  ],

  'dictation.noAudio': ['没有收到音频数据，请重新录音。', 'No audio arrived. Please record again.'],
  'dictation.signedOut': ['登录状态已失效，请重新登录。', 'Your session has ended. Please sign in again.'],

  'session.noId': ['缺少 sessionId', 'sessionId is missing'],
  'session.noPlanDocument': ['计划文档还不存在', 'There is no plan document yet'],
  'session.cannotRevise': [
    'session-store 不可用且无 JSON 回退',
    'Neither the session store nor a file can take the revision',
  ],

  'repair.incomplete': ['缺少 projectPath 或 fqbn', 'projectPath or fqbn is missing'],
  'repair.compileFirst': [
    '[AI修复] 无错误信息，先编译获取…',
    '[AI fix] No errors are known, compiling first…',
  ],
  'repair.round': [
    '[AI修复] 第 {n}/{max} 轮：还有 {count} 个错误',
    '[AI fix] Round {n}/{max}: {count} error(s) left',
  ],
  'repair.noSource': [
    '[AI修复] 无法定位源文件「{file}」，停止',
    '[AI fix] The source file “{file}” was not found, stopping',
  ],
  'repair.unreadable': [
    '[AI修复] 读取源文件失败，停止',
    '[AI fix] The source file could not be read, stopping',
  ],
  'repair.noEdits': ['[AI修复] 模型未返回有效编辑，停止', '[AI fix] The model gave no usable edit, stopping'],
  'repair.editMissed': [
    '[AI修复] 一条编辑未命中（oldText 不匹配/不唯一），跳过',
    '[AI fix] An edit fits nowhere or in several places, skipped',
  ],
  'repair.nothingChanged': ['[AI修复] 本轮无实际改动，停止', '[AI fix] This round changed nothing, stopping'],
  'repair.recompiling': ['[AI修复] 重新编译…', '[AI fix] Compiling again…'],
  'repair.passed': ['[AI修复] 编译通过', '[AI fix] The sketch compiles'],
  'repair.restored': ['[AI修复] 已还原文件改动', '[AI fix] The files are as they were'],
  'repair.leftAlone': [
    '[AI修复] {file} 在修复期间被你改动过，未还原',
    '[AI fix] You changed {file} meanwhile, so it is left as it is',
  ],
  'repair.notRestored': [
    '[AI修复] 无法还原 {file}：{reason}',
    '[AI fix] {file} could not be restored: {reason}',
  ],

  'image.question': [
    '请详细描述这张图片的内容；如果包含错误信息、代码或文本，请完整转述。',
    'Describe this picture in detail. If it holds error messages, code or other text, give them in full.',
  ],
  'image.selfCheck': [
    '{question}\n\n（补充：这是对**你自己产物**的一次自检，请只回答**硬故障**——画面是否空白/全黑/花屏、有没有报错或调试文字、该有的元素是否缺失或明显错位、是否出现上一版的残留。**不要给审美与风格改进建议**（那由用户决定），也不要列"可以更好看的地方"。）',
    '{question}\n\n(This is a check of your own work. Name **hard faults** only: a blank, black or garbled picture, errors or debugging text, things that are missing or clearly out of place, remains of an earlier version. **Say nothing about taste and style**, which the user decides, and list nothing that “could look better”.)',
  ],
  'pdf.question': [
    '这是 PDF 第 {page} 页（共 {pages} 页）的扫描件页面，请完整转述页面上的文字、表格与内容。',
    'This is page {page} of {pages} of a scanned PDF. Give all its text, tables and other contents.',
  ],
} satisfies Texts
