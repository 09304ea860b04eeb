import type { Texts } from '../lookup.ts'

export const gitTexts = {
  'git.conflict.emptyRegion': ['（这一段是空的）', '(this section is empty)'],
  'git.conflict.moreLines': ['\n…（共 {n} 行）', '\n…({n} lines in total)'],
} satisfies Texts
