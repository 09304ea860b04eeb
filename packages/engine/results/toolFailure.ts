/** What kind of failure a failed tool result is, and the advice that the model gets for it. */

export type ToolFailureClass = 'compile' | 'test' | 'env' | 'select' | 'runtime' | 'unknown'

const EXAMINED_CHARS = 600

const SIGNS = {
  compile:
    /编译|语法错误|compilation error|\bcompile\s+(?:fail|error)|compil\w*\s+failed|\bsyntax ?error\b|cannot find symbol|undefined reference|expected '|error: expected|undeclared/i,
  test: /断言失败|assertionerror|\bassert\b|passed, .* failed|tests? failed|n passed/i,
  env: /modulenotfounderror|cannot find module|无法找到模块|module.*not found|not found.*(?:package|dependency)|no such file or directory.*(?:node_modules|lib)|eacces|eperm|\bcommand not found\b|不是内部或外部命令/i,
  select:
    /no such file|\benoent\b|does not exist|was not found|不存在|未找到|找不到|无法打开|open .*failed|not a directory/i,
  runtime:
    /traceback|uncaught|segmentation|\b(?:panic|fatal|crash|exception|throw|eraised)\b|运行时|runtime error/i,
}

const HINTS: Record<ToolFailureClass, string> = {
  compile: '编译/语法错误：读完整错误定位最小范围 → 修复 → 重跑；不要重试相同调用。',
  test: '测试失败：只改源文件实现、不要改测试文件；定位断言对应的实现 → 修复 → 重跑。',
  runtime: '运行报错：读完整错误栈 → 定位 → 小步修复 → 重跑。',
  select: '路径/文件不存在：先用 list_files / search_files 确认真实路径再重试，不要猜绝对路径。',
  env: '依赖/环境缺失：安装所需依赖后重跑（确认是当前项目需要的，先向用户说明）。',
  unknown: '工具失败：诊断根因（重读完整错误 / 查文档），换一种实现方式，或向用户说明失败原因。',
}

/** Classes a result that is already known to have failed; it is no failure test itself. */
export function classifyToolFailure(text = '', toolName = ''): ToolFailureClass {
  const opening = text.slice(0, EXAMINED_CHARS)
  if (SIGNS.compile.test(opening)) return 'compile'
  if (/test/i.test(toolName) || SIGNS.test.test(opening)) return 'test'
  return (['env', 'select', 'runtime'] as const).find((kind) => SIGNS[kind].test(opening)) ?? 'unknown'
}

export function toolFailureHint(failureClass: ToolFailureClass): string {
  return HINTS[failureClass]
}
