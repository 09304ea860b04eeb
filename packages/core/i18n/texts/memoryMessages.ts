import type { Texts } from '../lookup.ts'

export const memoryMessages = {
  'memory.noSlug': ['缺少 slug', 'No memory was named'],
  'memory.notFound': [
    '没找到这条记忆（可能已被删除）',
    'This memory was not found (it may have been deleted)',
  ],
  'search.noQuery': ['缺少 query', 'There is nothing to search for'],
  'search.noProjectOrQuery': ['缺少 projectPath 或 query', 'A project and a name to search for are needed'],
  'search.outsideWorkspace': ['项目路径不在当前工作区内', 'The project lies outside the current workspace'],
} satisfies Texts
