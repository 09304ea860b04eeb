import type { Texts } from '../lookup.ts'

/** The terminal, running a software project, and its interpreters. */
export const runTexts = {
  'panel.terminal': ['终端', 'Terminal'],
  'terminal.input': ['终端输入', 'Terminal input'],
  'terminal.startFailed': ['终端启动失败', 'Terminal failed to start'],
  'terminal.elsewhere': [
    '此终端是在 {folder} 中打开的。要在当前项目中打开终端，请输入 exit，然后再按一次 Enter。',
    'This terminal was opened in {folder}. For one in the open project, enter “exit”, then press Enter again.',
  ],
  'terminal.ended': ['[会话已结束 code {code}]', '[Session ended, code {code}]'],

  'run.label': ['运行', 'Run'],
  'run.title': ['运行项目', 'Run project'],
  'run.waiting': ['点击 ▷ 运行 在终端中运行项目', 'Click ▷ Run to run the project in the terminal'],
  'run.commandHint': ['将在底部终端运行的命令', 'Command to run in the bottom terminal'],
  'run.noCommand': [
    '未检测到默认运行命令，请在终端手动输入',
    'No default run command detected — type it manually in the terminal',
  ],
  'run.manualHint': [
    '在底部终端手动输入命令（如 python main.py / node index.js）',
    'Type a command manually in the bottom terminal (e.g. python main.py / node index.js)',
  ],
  'run.failed': ['运行失败', 'Run failed'],
  'toolbar.saveAbortedRun': [
    '保存失败，已中止运行：请检查磁盘空间或文件权限',
    'Save failed — run aborted: check disk space / permissions',
  ],

  'interpreter.current': ['当前解释器：{name}（点击切换）', 'Interpreter: {name} (click to change)'],
  'interpreter.none': ['未检测到 {name}：点击选择', '{name} was not found: click to choose one'],
  'interpreter.ofProject': [
    '当前项目解释器（设置 → 解释器 管理）',
    'The interpreter of this project (manage them in Settings → Interpreter)',
  ],
  'interpreter.noCandidates': [
    '未检测到解释器。在 设置 → 解释器 添加路径，或确认已安装并在 PATH。',
    'No interpreter was found. Add its path in Settings → Interpreter, or make sure that it is installed and on the PATH.',
  ],
  'interpreter.switchFailed': ['切换解释器失败：{msg}', 'Could not switch interpreter: {msg}'],
  'interpreter.listFailed': ['读取解释器列表失败：{msg}', 'Could not list interpreters: {msg}'],

  'interpreters.heading': ['软件项目运行时', 'Software project runtimes'],
  'interpreters.note': [
    '配置各语言解释器/编译器。运行按钮、状态栏按「激活解释器」解析（激活 > 项目 .venv > 自动检测）。 自动检测在软件启动时刷新；手动添加的路径持久保存。',
    'Run and the status bar take the active interpreter or compiler, else the project’s .venv, else the first that is detected. Paths that you add are kept.',
  ],
  'interpreters.kind.python': [
    '解释器（python / python3 / .venv）',
    'Interpreter (python / python3 / .venv)',
  ],
  'interpreters.kind.node': ['运行时（node / npm）', 'Runtime (node / npm)'],
  'interpreters.kind.cpp': ['编译器（g++ / gcc / clang）', 'Compiler (g++ / gcc / clang)'],
  'interpreters.kind.rust': ['工具链（cargo / rustc）', 'Toolchain (cargo / rustc)'],
  'interpreters.empty': [
    '未检测到 {label}。可手动添加路径，或确认已安装并在 PATH 中。',
    'No {label} was detected. Add its path, or make sure that it is installed and on the PATH.',
  ],
  'interpreters.select': ['选择解释器', 'Select interpreter'],
  'interpreters.isActive': ['当前激活（点击清除回退自动）', 'Active (click to go back to automatic)'],
  'interpreters.activate': ['设为此语言的解释器', 'Use it for this language'],
  'interpreters.auto': ['自动', 'detected'],
  'interpreters.remove': ['移除', 'Remove'],
  'interpreters.path': ['{label} 可执行文件路径', 'Path of a {label} program'],
  'interpreters.add': ['添加', 'Add'],
  'interpreters.pickFailed': ['打开文件对话框失败：{msg}', 'The file chooser did not open: {msg}'],
  'interpreters.pythonNote': [
    '自动检测：系统 PATH + 常见安装位置；项目级 .venv 会在运行/状态栏时优先。手动添加的路径持久保存。',
    'Detection looks on the PATH and in the usual places; a project’s .venv goes before what it finds.',
  ],
} satisfies Texts
