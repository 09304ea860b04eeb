import type { Texts } from '../lookup.ts'

export const symbolSearchTexts = {
  'toolbar.searchSymbols': [
    '搜索代码符号（函数 / 类 / 方法 / 变量）',
    'Search code symbols (function / class / method / variable)',
  ],
  'ai.symbolSearch.title': ['搜索代码符号…', 'Search Symbols…'],
  'ai.symbolSearch.placeholder': [
    '搜索符号（函数 / 类 / 方法 / 变量）…',
    'Search symbols (functions / classes / methods / variables)…',
  ],
  'ai.symbolSearch.close': ['关闭 (Esc)', 'Close (Esc)'],
  'ai.symbolSearch.noProject': [
    '请先打开项目（或新建项目）再搜索代码符号',
    'Open or create a project before searching symbols',
  ],
  'ai.symbolSearch.indexing': [
    '该项目尚未建立符号索引，正在后台建立——几秒后重新输入即可搜索',
    'The symbol index is being built — try again in a few seconds',
  ],
  'ai.symbolSearch.failed': ['查询失败', 'Search failed'],
  'ai.symbolSearch.searching': ['搜索中…', 'Searching…'],
  'ai.symbolSearch.empty': ['无结果', 'No results'],
  'ai.symbolSearch.hint': [
    '与 AI 的 code_symbols 共用同一代码符号索引 · Esc 关闭',
    "Shares the same symbol index as the AI's code_symbols · Esc to close",
  ],
} satisfies Texts
