/** Which version of the program runs, and what two versions tell each other when the later one starts. */

/** A digest of all packages, which `npm start` gives; empty where the core is started by itself. */
export const ownVersion = process.env.LARKSPAN_VERSION ?? ''
delete process.env.LARKSPAN_VERSION

export const VERSION_FLAG = '--version='
/** The answer to a later start, which may then send the flag. */
export const AGENT_AT_WORK = 'agent-at-work'
export const MAY_STOP_AGENT = '--may-stop-agent'
