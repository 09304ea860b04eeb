/** The report of a research sub-agent, which the user reads on its card, and what it and the verifier are refused. */
import type { Texts } from '../lookup.ts'

export const subAgentTexts = {
  'report.summary': ['结论摘要', 'Summary'],
  'report.findings': ['发现', 'Findings'],
  'report.files': ['涉及文件', 'Files'],
  'report.openQuestions': ['未决问题', 'Open questions'],
  'report.confidence': ['置信度', 'Confidence'],
  'report.confidence.high': ['高', 'high'],
  'report.confidence.medium': ['中', 'medium'],
  'report.confidence.low': ['低', 'low'],
  'report.none': ['无', 'none'],
  'report.notFound': ['未找到', 'not found'],

  'report.received': [
    'OK. 结构化报告已接收（{count} 条发现，置信度 {confidence}）。不要继续调用工具，直接结束回合。',
    'OK. The report has arrived ({count} finding(s), confidence: {confidence}). Call no more tools; end your turn.',
  ],
  'report.refused': [
    'structured_output 校验失败：\n- {errors}\n请修正字段后重新调用。',
    'The report is not in order:\n- {errors}\nCorrect these fields and call structured_output again.',
  ],
  'report.notObject': ['{field} 必须是对象', '{field} must be an object'],
  'report.notList': ['{field} 必须是数组', '{field} must be a list'],
  'report.longList': ['{field} 最多 {max} 条', '{field} may hold at most {max} entries'],
  'report.noText': [
    '{field} 必须是 1-{max} 字符的非空字符串',
    '{field} must be a text of 1 to {max} characters',
  ],
  'report.badText': [
    '{field} 必须是 1-{max} 字符的字符串',
    '{field} must be a text of 1 to {max} characters',
  ],
  'report.badPart': ['{field} 必须是 1-{max} 字符', '{field} must be a text of 1 to {max} characters'],
  'report.longText': [
    '{field} 必须是最多 {max} 字符的字符串',
    '{field} must be a text of at most {max} characters',
  ],
  'report.badConfidence': ['confidence 必须是 high / medium / low', 'confidence must be high, medium or low'],

  'subAgent.tooMany': [
    '同时运行的子智能体已达上限（{max} 个）。请等已有的子智能体返回，或把调研拆成更少的委托。',
    '{max} sub-agents are running already, which is the limit. Wait for one to return, or delegate less at a time.',
  ],
  'subAgent.outOfTurns': [
    '（子智能体的轮次已用完，调研没有做完，以上结论可能不全。）',
    '(The sub-agent ran out of turns before it was done, so this may be a part.)',
  ],
  'subAgent.onlyReads': [
    '子智能体仅允许只读工具（{tools}），拒绝执行 {name}。',
    'A sub-agent can only read ({tools}), so {name} was refused.',
  ],
  'verifier.onlyReads': [
    '验证代理仅允许只读工具 + terminal（验证命令），拒绝执行 {name}。',
    'A verifier can only read and run checks, so {name} was refused.',
  ],
  'verifier.onlyChecks': [
    '验证代理仅允许运行验证命令（test/build/check/运行程序/curl 检查），且整条命令不得包含写操作（重定向/删除/移动/复制），拒绝执行：{command}。',
    'A verifier may run only commands that check something, and nothing that writes, deletes, moves or copies. Refused: {command}.',
  ],
} satisfies Texts
