/** A named instruction that the user calls up in the chat. */
export interface SkillEntry {
  /** A user's: its folder's name. A shared one's: "shared:" and that. A plugin's: "<plugin id>:<name>". */
  id: string
  name: string
  description: string
  prompt: string
  enabled: boolean
  source: 'user' | 'plugin'
  /** Shared with other agent tools: it can be switched off, but neither edited nor removed. */
  readOnly?: true
}

export type SkillFields = Pick<SkillEntry, 'name' | 'description' | 'prompt'>
