import type { Texts } from '../lookup.ts'

/** Compiling and uploading: the buttons, the bottom panel, the results and their repair. */
export const buildTexts = {
  'toolbar.compile': ['编译', 'Compile'],
  'toolbar.upload': ['上传', 'Upload'],
  'toolbar.cancel': ['取消', 'Cancel'],
  'toolbar.cancelBuild': ['取消（编译/上传）', 'Cancel (compile/upload)'],
  'toolbar.selectBoard': ['请先选择开发板', 'Select a board first'],
  'toolbar.selectPort': ['请先选择端口', 'Select a port first'],
  'toolbar.saveAbortedCompile': [
    '保存失败，已中止编译：请检查磁盘空间或文件权限',
    'Save failed — compile aborted: check disk space / permissions',
  ],
  'toolbar.saveAbortedUpload': [
    '保存失败，已中止上传：请检查磁盘空间或文件权限',
    'Save failed — upload aborted: check disk space / permissions',
  ],
  'toolbar.compileFailed': ['编译失败：{msg}', 'Compile failed: {msg}'],
  'toolbar.uploadFailed': ['上传失败：{msg}', 'Upload failed: {msg}'],
  'terminal.unknownError': ['未知错误', 'Unknown error'],
  'serial.toggleFailed': ['串口操作失败: {msg}', 'Serial operation failed: {msg}'],

  'panel.output': ['输出', 'Output'],
  'panel.problems': ['问题', 'Problems'],
  'panel.close': ['关闭面板', 'Close panel'],
  'panel.resize': ['调整底部面板高度', 'Resize the bottom panel'],
  'problems.none': [
    '暂无问题，编译后显示错误和警告',
    'No problems detected. Compile your project to see errors and warnings here.',
  ],

  'compile.noProject': ['打开项目后，编译输出会显示在这里', 'Open a project to see what its builds say'],
  'compile.waiting': ['点击 ✓ 编译 来编译项目', 'Click ✓ Compile, or → Upload to compile and upload'],
  'compile.compiling': ['编译中...', 'Compiling...'],
  'compile.uploading': ['上传中...', 'Uploading...'],
  'compile.success': ['编译成功', 'Compilation successful'],
  'compile.uploaded': ['上传成功', 'Upload successful'],
  'compile.inTerminal': ['已在终端中启动', 'Started in the terminal'],
  'compile.failed': ['编译失败', 'Compilation failed'],
  'compile.refused': ['未能开始编译', 'The compilation could not start'],
  'compile.noBoard': ['没有可用于编译的开发板', 'The board is not available'],
  'compile.timedOut': ['编译超时', 'The compilation timed out'],
  'compile.disconnected': ['与编译器的连接已断开', 'The connection to the compiler was lost'],
  'compile.missingHeader': [
    '如果 {header} 属于某个库，请先安装它。',
    'If {header} belongs to a library, install that first.',
  ],
  'compile.foreignSigns': [
    '代码里有编译器不认识的字符，多半是中文标点，或网页带来的特殊空格。编辑器标出了它们，请换成英文标点和普通空格。',
    'The code holds signs that the compiler does not know, most often full-width ones, or the special spaces of a web page. The editor marks them: type the plain ones instead.',
  ],
  'compile.findLibrary': ['打开库管理器', 'Open the Library Manager'],
  'compile.uploadFailed': ['上传失败', 'Upload failed'],
  'compile.portMissing': [
    '端口列表中没有 {port}。请检查开发板是否已连接，或选择它现在的端口',
    '{port} is not in the list of ports. Plug the board in, or choose the port that it has now',
  ],
  'compile.cancelled': ['编译已取消', 'Compilation Cancelled'],
  'compile.uploadCancelled': ['上传已取消', 'Upload Cancelled'],
  'compile.elsewhere': ['{project}：{text}', '{project}: {text}'],
  'compile.cancelledLine': ['编译已取消', 'Compilation cancelled'],
  'compile.flash': ['程序存储', 'Program Storage'],
  'compile.ram': ['动态内存', 'Dynamic Memory'],
  'compile.verbose': ['详细输出', 'Verbose output'],
  'compile.warning': ['警告', 'Warning'],
  'compile.copyError': ['复制错误信息', 'Copy the error'],
  'compile.moreProblems': ['在“问题”中查看其余 {n} 条', 'Show {n} more in Problems'],

  'aiFix.automatic': ['自动修复', 'Auto-fix'],
  'aiFix.run': ['AI 修复', 'Fix with AI'],
  'aiFix.busy': ['修复中…', 'Fixing…'],
  'aiFix.working': ['AI 正在分析并修复编译错误…', 'The AI is reading the errors and fixing them…'],
  'aiFix.agentWorks': [
    '智能体正在工作。请等它结束后再修复。',
    'The agent is working. Wait for it to finish, then fix this.',
  ],
  'aiFix.notSaved': [
    '保存失败，无法基于最新内容修复：请检查磁盘空间或文件权限',
    'Save failed, so the fix would miss your latest edits: check disk space or permissions',
  ],
  'aiFix.fixed': ['AI 修复完成，编译通过', 'The AI has fixed it: the sketch compiles'],
  'aiFix.stillFailing': [
    'AI 修复 {rounds} 轮后仍失败，请手动检查',
    'It still does not compile after {rounds} round(s) of fixes. Please check the errors yourself.',
  ],
  'aiFix.cannot': ['无法自动修复该错误', 'This error cannot be fixed automatically'],
  'aiFix.failed': ['修复失败：{msg}', 'The fix failed: {msg}'],
} satisfies Texts
