/** How a run of the agent ends, and the cards of its steps. The page knows a stopped run by its first word. */
import type { Texts } from '../lookup.ts'

export const agentRunTexts = {
  'run.cancelled': ['Cancelled.', 'Cancelled.'],
  'run.stoppedAtQuestion': ['已停止，等待您的下一条指令。', '已停止，等待您的下一条指令。'],
  'run.failed': ['AI 调用失败', 'AI 调用失败'],
  'run.emptyAnswer': ['(空响应)', '(空响应)'],
  'run.interrupted': ['AI 响应中断，请重新发送。', 'AI 响应中断，请重新发送。'],
  'run.truncated': ['AI 回复被截断，请重试或拆分问题。', 'AI 回复被截断，请重试或拆分问题。'],
  'run.refusedSilently': [
    '(模型拒绝回复。请调整提示词或切换模型后重试。)',
    '(模型拒绝回复。请调整提示词或切换模型后重试。)',
  ],
  'run.refused': [
    '模型调用被拒绝（{reason}），降级重试亦失败。请调整提示词或切换模型后重试。',
    '模型调用被拒绝（{reason}），降级重试亦失败。请调整提示词或切换模型后重试。',
  ],
  'run.serviceReason': ['模型服务给出的原因：{reason}', "The model service's reason: {reason}"],
  'run.refusalReason': ['内容策略或参数错误', '内容策略或参数错误'],
  'run.noPlanText': ['(模型未产出计划文本)', '(模型未产出计划文本)'],

  'step.cancelled': ['已取消', '已取消'],
  'step.answered': ['已收集用户回答', '已收集用户回答'],
  'subAgent.title': ['子代理报告', '子代理报告'],
  'subAgent.tag': ['只读调查', '只读调查'],
  'subAgent.noReport': ['(子代理未返回内容)', '(子代理未返回内容)'],
  'subAgent.cut': ['…（卡片只展示开头；完整报告已交给模型）', '…（卡片只展示开头；完整报告已交给模型）'],
  'verifier.tag': ['独立验证代理', '独立验证代理'],
  'verifier.verdict': ['验证结论：{verdict}', '验证结论：{verdict}'],
  'verifier.noVerdict': ['验证完成（报告未给出 VERDICT）', '验证完成（报告未给出 VERDICT）'],
  'verifier.failed': ['验证代理未完成：{reason}', '验证代理未完成：{reason}'],
  'verifier.untitledStep': ['(未命名步骤)', '(未命名步骤)'],

  'budget.iterations': [
    '本轮已达到最大工具调用次数（{iterations}），已停止调用新工具。',
    '本轮已达到最大工具调用次数（{iterations}），已停止调用新工具。',
  ],
  'budget.tokens': [
    '本次任务 token 用量已达上限（{tokens}），已停止。',
    '本次任务 token 用量已达上限（{tokens}），已停止。',
  ],
  'budget.cost': ['本次任务成本已达上限（{cost}），已停止。', '本次任务成本已达上限（{cost}），已停止。'],
  'budget.wallTime': [
    '任务已运行 {minutes} 分钟，达到时长上限，已停止。',
    '任务已运行 {minutes} 分钟，达到时长上限，已停止。',
  ],
  'budget.sterile': [
    '检测到工具调用陷入循环（{reason}），已停止。',
    '检测到工具调用陷入循环（{reason}），已停止。',
  ],
  'budget.resume': [
    '这一轮的操作与输出都在上面的工具记录里，改动也已落盘；直接回复「继续」或「收尾」我就接着做——**不必重新提问**。',
    '这一轮的操作与输出都在上面的工具记录里，改动也已落盘；直接回复「继续」或「收尾」我就接着做——**不必重新提问**。',
  ],
  'budget.tryAnotherWay': [
    '（这次请换一种做法：说明卡在哪一步，或直接指出你希望怎么改。）',
    '（这次请换一种做法：说明卡在哪一步，或直接指出你希望怎么改。）',
  ],

  'wrapUp.empty': ['任务已完成（详见上方工具调用结果）。', '任务已完成（详见上方工具调用结果）。'],
  'wrapUp.failed': [
    '工具轮次已用满，**自动收尾总结那一步失败了**（{reason}）。',
    '工具轮次已用满，**自动收尾总结那一步失败了**（{reason}）。',
  ],
  'wrapUp.unknownReason': ['未知原因', '未知原因'],
  'wrapUp.nothingLost': [
    '这一轮的工作没有丢：上面的工具记录里有完整操作与输出{progress}，文件改动也已经落盘。直接回复「收尾」我就基于它们给出总结——**不必重新提问**。',
    '这一轮的工作没有丢：上面的工具记录里有完整操作与输出{progress}，文件改动也已经落盘。直接回复「收尾」我就基于它们给出总结——**不必重新提问**。',
  ],
  'wrapUp.progress': ['，任务清单 {done}/{total} 项已完成', '，任务清单 {done}/{total} 项已完成'],
} satisfies Texts
