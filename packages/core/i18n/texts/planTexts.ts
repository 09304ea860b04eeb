/** The titles that the engine gives to plans, and why it refuses an edit of one. */
import type { Texts } from '../lookup.ts'

export const planTexts = {
  'plan.untitled': ['执行计划', '执行计划'],
  'plan.taskList': ['即兴清单（临时待办）', '即兴清单（临时待办）'],
  'plan.step': ['步骤 {number}', '步骤 {number}'],
  'plan.batch': ['批次 {number}', '批次 {number}'],
  'plan.noDraft': ['无计划草稿', '无计划草稿'],
  'plan.noLongerDraft': ['计划已批准或已结束，不能再修改', '计划已批准或已结束，不能再修改'],
  'plan.draftEmpty': ['计划内容为空', '计划内容为空'],
  'plan.draftTooLong': ['计划内容过长（上限 {limit} 字）', '计划内容过长（上限 {limit} 字）'],
} satisfies Texts
