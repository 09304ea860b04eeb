/** What an operation answers that can go wrong in normal use: look at `ok` before the value. */
export type Result<T extends object = object> = ({ ok: true } & T) | { ok: false; error: string }

/** The message of anything that was thrown. */
export const errorText = (error: unknown): string => (error instanceof Error ? error.message : String(error))
