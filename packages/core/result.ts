/** What an operation answers that can go wrong in normal use: look at `ok` before the value. */
export type Result<T extends object = object> = ({ ok: true } & T) | { ok: false; error: string }

/** The message of anything that was thrown. */
export const errorText = (error: unknown): string => (error instanceof Error ? error.message : String(error))

/** What was thrown, as a result that has failed. For `.catch`, where a rejection is to read like a refusal. */
export const asFailure = (error: unknown): { ok: false; error: string } => ({
  ok: false,
  error: errorText(error),
})

/** What the system calls it, such as "ENOENT"; absent for what is not the system's failure. */
export const errorCode = (error: unknown): string | undefined =>
  error instanceof Error && 'code' in error && typeof error.code === 'string' ? error.code : undefined

/** All that Node.js says of a connection that broke or was never made. */
export const BARE_NETWORK_FAILURE = /^(terminated|fetch failed)$/

/** Runs work that throws and answers a result: for the edge at which a caller expects `ok` and `error`. */
export async function attempt<T extends object>(work: () => T | Promise<T>): Promise<Result<T>> {
  try {
    return { ok: true, ...(await work()) }
  } catch (error) {
    return asFailure(error)
  }
}
