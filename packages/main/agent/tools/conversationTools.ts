/** The tools that steer the conversation itself: its mode, a plan, a question to the user. */
import { toolError } from '@larkspan/core/agent/toolError.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { AgentMode } from '@larkspan/core/types/permissions.ts'
import { say } from '../../base/say.ts'
import type { AgentTool } from '../../base/tools/AgentTool.ts'
import { schema } from '../../base/tools/schema.ts'
import { invalidArgsError, trimmedArg } from '../../base/tools/toolArgs.ts'
import { textArg } from '../../base/tools/toolContext.ts'

const REASON_CHARS = 120

const MODES: AgentMode[] = ['auto', 'default', 'plan']

export const setAgentModeTool: AgentTool = {
  name: 'set_agent_mode',
  description:
    'Switch the agent mode. "default": edits inside the open project run at once, everything else that creates, modifies, deletes or executes asks the user. "plan": read-only planning until a plan is approved. "auto": tools run at once, except risky commands and protected paths. In default mode the user is asked before a switch to "auto".',
  parameters: schema.object(
    {
      mode: schema.oneOf(MODES, 'The mode to switch to.'),
      reason: schema.string('Why; shown to the user when confirmation is asked.'),
    },
    ['mode'],
  ),
  run(args, { setAgentMode }) {
    const mode = MODES.find((mode) => mode === trimmedArg(args.mode))
    if (!mode) return invalidArgsError('set_agent_mode', say('agentMode.unknown'))
    if (!setAgentMode) return toolError(say('agentMode.fixed'))
    setAgentMode(mode)
    const reason = cutText(textArg(args.reason), REASON_CHARS)
    return say(`agentMode.${mode}`) + (reason && say('agentMode.reason', { reason }))
  },
}

export const submitPlanTool: AgentTool = {
  name: 'submit_plan',
  description:
    'Submit a decision-complete plan for the approval of the user. In plan mode only; make no edits before it is approved. It must be the only and the last tool call of its reply. Every list item of the plan becomes a step of the task list, so write goals, assumptions and acceptance criteria as paragraphs.',
  parameters: schema.object({ plan: schema.string('The full text of the plan.') }, ['plan']),
  // In plan mode the engine takes the call before it comes here.
  run: () => toolError(say('agentMode.noPlan')),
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
