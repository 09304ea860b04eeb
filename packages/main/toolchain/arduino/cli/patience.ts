/** How long the Arduino CLI may say nothing. A locked-up daemon never begins to answer. */
export const FIRST_SIGN_MS = 120_000
/** Nothing comes while one large file compiles, or while a core is unpacked on a slow disk. */
export const WORK_SILENCE_MS = 20 * 60_000
