/** What decides whether the agent must ask before it acts. */

/** `default` edits the open project unasked, `auto` asks only when it is dangerous, `plan` only reads until approval. */
export type AgentMode = 'default' | 'auto' | 'plan'

export type ToolCategory = 'query' | 'modify' | 'create' | 'delete' | 'execute'
