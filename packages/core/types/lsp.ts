/** The few records of the Language Server Protocol that the editor and the core look into. Lines count from 0. */

export interface Position {
  line: number
  character: number
}

export interface Range {
  start: Position
  end: Position
}

export interface Location {
  uri: string
  range: Range
}

export interface TextEdit {
  range: Range
  newText: string
}

export interface Diagnostic {
  range: Range
  message: string
  /** 1 error, 2 warning, 3 information, 4 hint. */
  severity?: number
  source?: string
  code?: string | number
}

/** A request has `id` and `method`, a notification only `method`, an answer only `id`. */
export interface RpcMessage {
  id?: number | string
  method?: string
  params?: unknown
  result?: unknown
  error?: { code: number; message: string }
}

/** Our own request, `{ uri }` to text or null: a source outside the workspace to which a definition has led. */
export const READ_SOURCE = 'larkspan/readSource'

export const COMPLETION_TRIGGERS = ['.', ':', '<', '"', '/', '#']

/** Whether there is a clangd for the editor, or how it comes. `total` is 0 while the size is not known. */
export type ClangdStatus =
  | { state: 'there' }
  | { state: 'coming'; received: number; total: number }
  | { state: 'missing'; reason: string }
