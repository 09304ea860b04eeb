/** The words in which a tool describes its arguments to the model. */
import type { ToolDef } from '@larkspan/core/types/chat.ts'

const of = (type: string) => (description: string) => ({ type, description })

export const schema = {
  string: of('string'),
  integer: of('integer'),
  number: of('number'),
  boolean: of('boolean'),
  oneOf: (choices: readonly string[], description: string) => ({
    type: 'string',
    enum: choices,
    description,
  }),
  array: (items: object, description: string) => ({ type: 'array', items, description }),
  /** The engine drops a call that lacks a required key. */
  object: <Key extends string>(
    properties: Record<Key, object>,
    required?: NoInfer<Key>[],
  ): ToolDef['parameters'] => ({ type: 'object', properties, ...(required && { required }) }),
}
