/** What a compile or an upload tells the page. */

export interface CompileError {
  file: string
  line: number
  column: number
  message: string
  category: 'error' | 'warning' | 'note'
}

export interface CompileResult {
  success: boolean
  cancelled?: boolean
  errors: CompileError[]
  outputLines: string[]
  operation?: 'compile' | 'upload'
}

export interface CapabilityParams {
  projectPath?: string
  fqbn?: string
  port?: string
  options?: Record<string, string>
  [key: string]: unknown
}

export interface CapabilityResult {
  ok: boolean
  text?: string
  error?: string
  cancelled?: boolean
  [key: string]: unknown
}
