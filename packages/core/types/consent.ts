/** Whether what a folder brings along may start. */
export interface ProgramQuestion {
  id: string
  /** Who would start them. */
  by: 'build' | 'git'
  folder: string
  /** Each as the user finds it: the file and the flag, the hook, or the setting and its value. */
  programs: string[]
}
