/** What kind of failure a failed tool result is: the model gets other advice for each. */

export type ToolFailureClass = 'compile' | 'test' | 'env' | 'select' | 'runtime' | 'unknown'

const EXAMINED_CHARS = 600

const SIGNS = {
  compile:
    /编译|语法错误|compilation error|\bcompile\s+(?:fail|error)|compil\w*\s+failed|\bsyntax ?error\b|cannot find symbol|undefined reference|expected '|error: expected|undeclared/i,
  test: /断言失败|assertionerror|\bassert\b|passed, .* failed|tests? failed|n passed/i,
  env: /modulenotfounderror|cannot find module|无法找到模块|module.*not found|not found.*(?:package|dependency)|no such file or directory.*(?:node_modules|lib)|eacces|eperm|\bcommand not found\b|不是内部或外部命令/i,
  // What an edit was to replace is no path.
  select:
    /no such file|\benoent\b|does not exist|was not found(?! in the file)|不存在|(?<!编辑项)未找到|找不到|无法打开|open .*failed|not a directory/i,
  runtime:
    /traceback|uncaught|segmentation|\b(?:panic|fatal|crash|exception|throw|eraised)\b|运行时|runtime error/i,
}

const TRANSIENT =
  /timeout|超时|timed ?out|econnreset|econnrefused|fetch failed|network|网络(?!搜索)|rate ?limit|\b429\b|temporar|暂时|服务器繁忙|overload|过载|\b50[23]\b/i

/** Classes a result that is already known to have failed; it is no failure test itself. */
export function classifyToolFailure(text = '', toolName = ''): ToolFailureClass {
  const opening = text.slice(0, EXAMINED_CHARS)
  if (SIGNS.compile.test(opening)) return 'compile'
  if (/test/i.test(toolName) || SIGNS.test.test(opening)) return 'test'
  return (['env', 'select', 'runtime'] as const).find((kind) => SIGNS[kind].test(opening)) ?? 'unknown'
}

/** Whether the same call may succeed a little later. */
export const mayPass = (failure: string): boolean => TRANSIENT.test(failure)
