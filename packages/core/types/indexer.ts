/** What the searches of a project's symbols and of earlier chats find. */

export interface SymbolHit {
  /** From the project's folder, with forward slashes. */
  filePath: string
  /** Counts from 1. */
  line: number
  kind: string
  name: string
}

export interface SessionSearchHit {
  sessionId: string
  projectPath: string
  role: string
  content: string
  /** Plain text, not HTML, but for one `<mark>…</mark>` around what was found. */
  snippet: string
  ts: number
}
