/** The tools that steer the conversation itself: its mode, a plan, a question to the user. */
import { toolError } from '@larkspan/core/agent/toolError.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { AgentMode } from '@larkspan/core/types/permissions.ts'
import type { AgentTool } from '../../base/tools/AgentTool.ts'
import { schema } from '../../base/tools/schema.ts'
import { invalidArgsError, trimmedArg } from '../../base/tools/toolArgs.ts'
import { textArg } from '../../base/tools/toolContext.ts'

const REASON_CHARS = 120

const MODES: { mode: AgentMode; label: string; effect: string }[] = [
  { mode: 'auto', label: '自动', effect: '写/执行工具此后直接执行（风险命令/受保护路径仍确认）。' },
  { mode: 'default', label: '默认', effect: '增删改执行类工具将逐项确认。' },
  {
    mode: 'plan',
    label: '计划',
    effect: '计划模式下需先产出计划并调用 submit_plan 提交、获批准后才执行修改。',
  },
]

export const setAgentModeTool: AgentTool = {
  name: 'set_agent_mode',
  description:
    'Switch the agent mode. "default": edits inside the open project run at once, everything else that creates, modifies, deletes or executes asks the user. "plan": read-only planning until a plan is approved. "auto": tools run at once, except risky commands and protected paths. In default mode the user is asked before a switch to "auto".',
  parameters: schema.object(
    {
      mode: schema.oneOf(
        MODES.map(({ mode }) => mode),
        'The mode to switch to.',
      ),
      reason: schema.string('Why; shown to the user when confirmation is asked.'),
    },
    ['mode'],
  ),
  run(args, { setAgentMode }) {
    const chosen = MODES.find(({ mode }) => mode === trimmedArg(args.mode))
    if (!chosen) return invalidArgsError('set_agent_mode', 'mode 必须是 auto / default / plan')
    if (!setAgentMode) return toolError('当前环境不支持切换运行模式。')
    setAgentMode(chosen.mode)
    const reason = args.reason ? `理由：${cutText(textArg(args.reason), REASON_CHARS)}` : ''
    return `已将运行模式切换为「${chosen.label}」（本轮后续按新模式处理）。${chosen.effect}${reason}`
  },
}

export const submitPlanTool: AgentTool = {
  name: 'submit_plan',
  description:
    'Submit a decision-complete plan for the approval of the user. In plan mode only; make no edits before it is approved. It must be the only and the last tool call of its reply. Every list item of the plan becomes a step of the task list, so write goals, assumptions and acceptance criteria as paragraphs.',
  parameters: schema.object({ plan: schema.string('The full text of the plan.') }, ['plan']),
  // In plan mode the engine takes the call before it comes here.
  run: () => toolError('submit_plan 仅计划模式可用（当前非计划模式）。直接描述你的方案即可。'),
}

const option = schema.object(
  {
    label: schema.string('The choice, at most 60 characters.'),
    description: schema.string('What it implies, at most 120 characters.'),
  },
  ['label'],
)

const question = schema.object(
  {
    header: schema.string('An optional label, at most 12 characters.'),
    question: schema.string('The self-contained question, at most 200 characters.'),
    options: schema.array(option, '2-4 options'),
    multiSelect: schema.boolean('Whether several options may be picked (default false).'),
  },
  ['question', 'options'],
)

export const askUserTool: AgentTool = {
  name: 'ask_user',
  description:
    'Ask the user one to four multiple-choice questions of two to four options each. The user sees only the question text, so put all context into it. Set multiSelect to allow several picks. Use it sparingly: only for choices that the user owns and that looking at the project cannot settle.',
  parameters: schema.object({ questions: schema.array(question, '1-4 questions') }, ['questions']),
}
