/** The titles that the engine gives to plans, and why it refuses an edit of one. */
import type { Texts } from '../lookup.ts'

export const planTexts = {
  'plan.untitled': ['执行计划', 'Plan'],
  'plan.taskList': ['即兴清单（临时待办）', 'Task list'],
  'plan.step': ['步骤 {number}', 'Step {number}'],
  'plan.batch': ['批次 {number}', 'Batch {number}'],
  'plan.noDraft': ['无计划草稿', 'There is no draft of a plan'],
  'plan.noLongerDraft': [
    '计划已批准或已结束，不能再修改',
    'The plan has been approved or has ended, and can no longer be changed',
  ],
  'plan.draftEmpty': ['计划内容为空', 'The plan is empty'],
  'plan.draftTooLong': [
    '计划内容过长（上限 {limit} 字）',
    'The plan is too long (at most {limit} characters)',
  ],
} satisfies Texts
