/** The model's task list: it marks the steps of the session's plan, and makes a list where there is none to mark. */
import { type FailedCall, toolError } from '@larkspan/core/agent/toolError.ts'
import { type Fields, fieldsOf, listOf } from '@larkspan/core/json/jsonFields.ts'
import { type AgentPlan, STEP_STATUSES, type StepStatus } from '@larkspan/core/types/plan.ts'
import { buildAdhocPlan } from '@larkspan/engine/plans/buildPlan.ts'
import { planStore } from '@larkspan/engine/plans/planStore.ts'
import { sendToPage } from '../../base/events.ts'
import { say } from '../../base/say.ts'
import type { AgentTool } from '../../base/tools/AgentTool.ts'
import { schema } from '../../base/tools/schema.ts'
import { invalidArgsError, missingArgError } from '../../base/tools/toolArgs.ts'
import { textArg } from '../../base/tools/toolContext.ts'

/**
 * Only the status has been checked. The other fields are whatever the model sent and pass through
 * textArg before use.
 */
type Todo = Fields & { status: StepStatus }

const todo = schema.object(
  {
    id: schema.string('The id of the step, such as "s1".'),
    title: schema.string('What the step is; give it when the list is new.'),
    status: schema.oneOf(STEP_STATUSES, 'At most one step is in_progress.'),
    activeForm: schema.string('What is being done; shown while the step is in progress.'),
  },
  ['id', 'status'],
)

export const todoWriteTool: AgentTool = {
  name: 'todo_write',
  description:
    'Create or update the task checklist that the user sees. Use it for work of three or more distinct steps, not for a small change or a question. Without a plan, or when the last list is finished or comes from an earlier request, items with new titles make a new list; otherwise it only marks the status of existing steps. Mark a step in_progress when you begin it, and completed as soon as it is really done.',
  parameters: schema.object(
    {
      todos: schema.array(todo, 'The steps to create or to mark.'),
      note: schema.string('A remark; it is not stored.'),
    },
    ['todos'],
  ),
  // Checks the whole call before markTodos changes anything: a session, at least one item, a known
  // status in each, and at most one step in progress.
  run(args, { sessionId }) {
    if (!sessionId) return toolError(say('todo.noSession'))
    const invalid = (detail: string, hint: string) => invalidArgsError('todo_write', detail, hint)
    const todos = listOf(args.todos).map(fieldsOf)
    if (todos.length === 0) return missingArgError('todo_write', 'todos', say('todo.whichSteps'))
    if (!todos.every(hasStatus))
      return invalid(say('todo.badStatus'), say('todo.statuses', { statuses: STEP_STATUSES.join('/') }))
    if (todos.filter(({ status }) => status === 'in_progress').length > 1)
      return invalid(say('todo.severalAtWork'), say('todo.oneAtATime'))
    return markTodos(sessionId, todos)
  },
}

const hasStatus = (item: Fields): item is Todo => STEP_STATUSES.some((status) => status === item.status)

/**
 * Creates a list if needed, marks it, tells the page and answers with the list as it now stands. A
 * new list goes through the same marking as an old one.
 */
function markTodos(sessionId: string, todos: Todo[]): string | FailedCall {
  // Must be decided before upsertPlan, because it depends on the plan that the new list would
  // replace.
  const newList = beginsNewList(planStore.getPlan(sessionId), todos)
    ? buildAdhocPlan(sessionId, todos)
    : undefined
  if (newList) planStore.upsertPlan(sessionId, newList)
  // In a new list the ids come from the steps just built, matched by position, so an item without
  // an id still marks its own step. For an existing list the model's id is used, and markSteps
  // refuses an unknown one.
  const updates = todos.map(({ id, status, activeForm }, index) => ({
    id: newList?.steps[index]?.id ?? textArg(id),
    status,
    activeForm: textArg(activeForm),
  }))
  const marked = planStore.markSteps(sessionId, updates)
  if (!marked.ok) return toolError(marked.error)
  // Sent only after the marking has succeeded, so the page gets the final state and nothing for a
  // refused call.
  sendToPage('ai:planUpdate', { ...marked.plan, sessionId })
  if (marked.plan.status === 'completed') return say('todo.allDone')
  return planStore.toContextString(sessionId) || say('todo.noPlan')
}

/** Models number every list from s1, so only the titles tell a new task from the reopening of an old step. */
function beginsNewList(plan: AgentPlan | null, todos: Todo[]): boolean {
  if (!plan) return true
  // A plan still being worked on is only marked, whatever titles come with the items. Finished,
  // rejected and left-open plans may give way to a new list.
  if (plan.status !== 'completed' && plan.status !== 'rejected' && !planStore.isLeftOpen(plan)) return false
  const titleOf = (id: unknown) => plan.steps.find((step) => step.id === textArg(id))?.title
  // One new title is enough. If s1 was "Read DHT22", then s1 without a title or with the same one
  // reopens it, while s1 "Add WiFi" starts a new list. An unknown id has no old title, so any
  // title given with it counts as new.
  return todos.some(({ id, title }) => title && textArg(title) !== titleOf(id))
}
