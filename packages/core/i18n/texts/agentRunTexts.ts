/** How a run of the agent ends, and the cards of its steps. */
import type { Texts } from '../lookup.ts'

export const agentRunTexts = {
  'run.cancelled': ['Cancelled.', 'Cancelled.'],
  'run.stoppedAtQuestion': ['已停止，等待你的下一条指令。', 'Stopped. Waiting for your next instruction.'],
  'run.failed': ['AI 调用失败', 'The call to the AI failed'],
  'run.emptyAnswer': ['(空响应)', '(empty answer)'],
  'run.interrupted': [
    'AI 响应中断，请重新发送。',
    'The answer was interrupted. Please send your message again.',
  ],
  'run.truncated': [
    'AI 回复被截断，请重试或拆分问题。',
    'The answer was cut short. Ask again, or split the question.',
  ],
  'run.refusedSilently': [
    '(模型拒绝回复。请调整提示词或切换模型后重试。)',
    '(The model refused to answer. Reword the request or choose another model.)',
  ],
  'run.refused': [
    '模型调用被拒绝（{reason}），降级重试亦失败。请调整提示词或切换模型后重试。',
    'The model refused the call ({reason}), and a simpler one too. Reword the request or choose another model.',
  ],
  'run.serviceReason': ['模型服务给出的原因：{reason}', "The model service's reason: {reason}"],
  'run.refusalReason': ['内容策略或参数错误', 'its content policy, or a wrong parameter'],
  'run.noPlanText': ['(模型未产出计划文本)', '(The model wrote no plan.)'],

  'subAgent.title': ['子代理报告', 'Sub-agent’s report'],
  'subAgent.tag': ['只读调查', 'Read-only research'],
  'subAgent.noReport': ['(子代理未返回内容)', '(The sub-agent reported nothing.)'],
  'subAgent.cut': [
    '…（卡片只展示开头；完整报告已交给模型）',
    '… (This is only the beginning; the model has the whole report.)',
  ],
  'verifier.tag': ['独立验证代理', 'Independent verifier'],
  'verifier.verdict': ['验证结论：{verdict}', 'Verdict: {verdict}'],
  'verifier.noVerdict': ['验证完成（报告未给出 VERDICT）', 'Verification finished without a verdict'],
  'verifier.failed': ['验证代理未完成：{reason}', 'The verifier did not finish: {reason}'],
  'verifier.untitledStep': ['(未命名步骤)', '(untitled step)'],

  'budget.iterations': [
    '本轮已达到最大工具调用次数（{iterations}），已停止调用新工具。',
    'Stopped: this turn has reached its limit of tool calls ({iterations}).',
  ],
  'budget.tokens': [
    '本次任务 token 用量已达上限（{tokens}），已停止。',
    'Stopped: this task has reached its limit of tokens ({tokens}).',
  ],
  'budget.cost': [
    '本次任务成本已达上限（{cost}），已停止。',
    'Stopped: this task has reached its cost limit ({cost}).',
  ],
  'budget.wallTime': [
    '任务已运行 {minutes} 分钟，达到时长上限，已停止。',
    'Stopped: this task has run for {minutes} minute(s), which is its limit.',
  ],
  'budget.sterile': [
    '检测到工具调用陷入循环（{reason}），已停止。',
    'Stopped: the tool calls are going round in a loop ({reason}).',
  ],
  'budget.repeats': [
    '工具 "{tool}" 重复调用 {count} 次（≥ {limit}）',
    '"{tool}" was called {count} time(s); the limit is {limit}',
  ],
  'budget.resume': [
    '这一轮的操作与输出都在上面的工具记录里，改动也已落盘；直接回复「继续」或「收尾」我就接着做——**不必重新提问**。',
    'Every step and its output is listed above, and the changes are saved. Reply “continue” or “wrap up” and I will carry on; **there is no need to ask again**.',
  ],
  'budget.tryAnotherWay': [
    '（这次请换一种做法：说明卡在哪一步，或直接指出你希望怎么改。）',
    ' (Let us try another way this time: tell me where it is stuck, or what you would like changed.)',
  ],

  'background.stopped': ['[已由 AI 调用 stop_background 停止]', '[Stopped by the AI with stop_background]'],

  'wrapUp.empty': [
    '没有写出总结（已做的步骤见上方）。',
    'No summary was written (what has been done is listed above).',
  ],
  'wrapUp.failed': [
    '工具轮次已用满，**自动收尾总结那一步失败了**（{reason}）。',
    'The turn has used all its tool calls, and **writing the summary failed** ({reason}).',
  ],
  'wrapUp.unknownReason': ['未知原因', 'unknown reason'],
  'wrapUp.nothingLost': [
    '这一轮的工作没有丢：上面的工具记录里有完整操作与输出{progress}，文件改动也已经落盘。直接回复「收尾」我就基于它们给出总结——**不必重新提问**。',
    'No work is lost: every step and its output is listed above{progress}, and the changes to files are saved. Reply “wrap up” and I will summarise them; **there is no need to ask again**.',
  ],
  'wrapUp.progress': ['，任务清单 {done}/{total} 项已完成', ', {done} of {total} task(s) done'],

  'memory.noName': ['记忆名称不能为空', 'The memory needs a name'],
  'memory.noText': ['记忆内容不能为空', 'The memory needs a text'],
  'memory.unreadable': [
    '记忆索引读取失败（{error}），已中止本次写入以免把整个记忆库覆盖掉 —— 请检查 MEMORY.md 是否被别的程序占用后重试',
    'The list of memories could not be read ({error}), so nothing was written, to keep the other memories. Check whether another program holds MEMORY.md, then try again.',
  ],

  'folded.user': ['用户原话：{text}', 'User: {text}'],
  'folded.assistant': ['助手：{text}', 'Assistant: {text}'],
  'folded.plan': ['用户批准的计划：{text}', 'Plan approved by the user: {text}'],
  'folded.changes': ['改动的文件：{files}', 'Changed files: {files}'],
  'folded.failure': ['失败的调用：{text}', 'Failed call: {text}'],
} satisfies Texts
