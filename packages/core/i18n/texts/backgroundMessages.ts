import type { Texts } from '../lookup.ts'

export const backgroundMessages = {
  'background.untitled': ['后台任务', 'Background task'],
  'background.needsModel': [
    '后台任务需要登录账号或自带 Key 模型',
    'A background task needs an account or a model with your own key',
  ],
  'background.accountAway': [
    '该任务只有在账号 {account} 登录时才能继续',
    'This task can go on only while {account} is signed in',
  ],
  'background.needsPrompt': ['请填写任务内容', 'Describe the task first'],
  'background.tooMany': [
    '最多同时运行 {max} 个后台任务，请先停止一个',
    'At most {max} background tasks run at a time. Stop one first',
  ],
  'background.dayUsedUp': [
    '今日后台任务积分已达上限（{today} ≥ {cap}）',
    "Background tasks have used today's credits ({today} ≥ {cap})",
  ],
  'background.foreignProject': ['项目不在当前工作区内', 'The project is not in the current workspace'],
  'background.needsProject': ['可写后台任务必须先选择项目', 'A writable background task needs a project'],
  'background.runCap': [
    '超出单次积分上限（{used} ≥ {cap}）',
    'The task has reached its credit limit ({used} ≥ {cap})',
  ],
  'background.dayCap': [
    '超出每日积分上限（今日后台任务已用 {today} ≥ {cap}）',
    'The daily credit limit is reached (background tasks have used {today} ≥ {cap})',
  ],
  'background.failed': ['后台任务失败', 'The background task failed'],
  'background.outOfSteps': [
    '步数已用完，任务尚未完成。可在 AI 面板里让它继续。',
    'The task ran out of steps before it was done. You can tell it to go on in the AI panel.',
  ],
  'background.cutOff': [
    '模型的回答多次中断，任务尚未完成。',
    "The model's answer kept breaking off, so the task is not done.",
  ],
  'background.tooLong': [
    '回答超出了模型一次能输出的长度，任务尚未完成。',
    'The answer was longer than the model can write at once, so the task is not done.',
  ],
  'background.refused': [
    '模型服务拒绝了请求，任务尚未完成。',
    'The model service refused the request, so the task is not done.',
  ],
  'background.noAnswer': ['模型没有给出回答。', 'The model gave no answer.'],
  'background.patchFailed': [
    '生成待审改动失败：{reason}',
    'The changes could not be kept for review: {reason}',
  ],

  'background.emptyMessage': ['消息不能为空', 'The message is empty'],
  'background.notLive': ['完整会话只在当前进程内可用', 'The live session ended with the program'],
  'background.notLiveUseHistory': [
    '完整会话只在当前进程内可用（重启后请打开历史会话）',
    'The live session ended with the program. Open the saved session instead',
  ],
  'background.busy': ['任务正在运行，等它结束或先停止', 'The task is running. Wait for it, or stop it first'],
  'background.reviewBeforeSending': ['有待审改动，请先应用或丢弃', 'Apply or discard its changes first'],
  'background.ended': ['任务已结束', 'The task has ended'],
  'background.unknown': ['运行记录不存在', 'There is no such run'],
  'background.cannotArchive': ['任务还在运行，不能归档', 'A running task cannot be archived'],
  'background.reviewFirst': [
    '有待审改动，先应用或丢弃',
    'Its changes wait for review: apply or discard them first',
  ],

  'background.waitsForTool': ['等待工具确认：{tool}', 'Waiting for tool approval: {tool}'],
  'background.waitsForPlan': ['计划待批准', 'A plan waits for approval'],
  'background.waitsForAnswer': ['AI 需要你确认', 'The AI has a question'],
  'background.nothingWaits': ['当前没有等待处理的事项', 'Nothing is waiting for a decision'],
  'background.staleDecision': ['决定已过期（不属于当前等待事项）', 'That decision is out of date'],
  'background.badDecision': ['不支持的决定：{action}', 'Unknown decision: {action}'],

  'background.noPatch': ['没有待审改动', 'There are no changes to review'],
  'background.nothingToApply': ['当前没有待应用的改动', 'There are no changes to apply'],
  'background.nothingToDiscard': ['当前没有待丢弃的改动', 'There are no changes to discard'],
  'background.noTarget': ['记录里没有真实项目路径', 'The run names no project'],
  'background.noneSelected': ['没有选中任何改动', 'No change is selected'],
  'background.patchLost': [
    '待审改动已丢失（patch 文件不存在）',
    'The changes are lost (their patch file is missing)',
  ],
  'background.refreshFailed': [
    '刷新隔离副本改动失败：{reason}',
    'The isolated copy could not be read: {reason}',
  ],
  'background.selectionGone': [
    '选中的改动已不存在（可能已被应用或工作区已变化）',
    'The selected changes are gone (already applied, or the copy has changed)',
  ],
  'background.deletedInCopy': [
    '隔离副本里已删除，请在刷新后的列表里确认后再应用',
    'Deleted in the isolated copy. Check it in the refreshed list, then apply again',
  ],
  'background.changedInCopy': [
    '隔离副本里新改动的文件，请在刷新后的列表里确认后再应用',
    'Newly changed in the isolated copy. Check it in the refreshed list, then apply again',
  ],
  'background.copyGone': [
    '隔离副本已不存在（可能已清理）',
    'The isolated copy is gone (it may have been cleaned up)',
  ],

  'background.notice.needs_input': ['智能体需要你处理', 'Agent needs input'],
  'background.notice.review': ['智能体有改动待审阅', 'Agent has changes to review'],
  'background.notice.failed': ['智能体运行失败', 'Agent failed'],
  'background.notice.done': ['智能体已完成', 'Agent finished'],
  'background.notice.files': ['{n} 个文件待审阅', '{n} file(s) to review'],
  'tray.agents': [
    '智能体：{needsInput} 待处理 · {working} 运行中 · {review} 待审',
    'Agents: {needsInput} awaiting input · {working} working · {review} to review',
  ],
  'tray.agentsSuffix': [
    ' · 智能体 {needsInput} 待处理 / {working} 运行中 / {review} 待审',
    ' · Agents: {needsInput} awaiting input / {working} working / {review} to review',
  ],
} as const satisfies Texts
