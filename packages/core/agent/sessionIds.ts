/** What the id of a chat says about it. */

/** The ids that may name a file. */
export const SESSION_ID_RE = /^[\w-]{1,64}$/

/** The chat of a scheduled run is opened from its inbox, and never listed among the user's own. */
export const isScheduledSessionId = (id: string): boolean => id.startsWith('sched_')

/** Of a scheduled or a background run. */
export const isUnattendedSessionId = (id: string): boolean => isScheduledSessionId(id) || id.startsWith('bg_')
