/** Services wrap their reason in JSON, whose end is missing where a long one was cut. */
const WRAPPED_REASON = /\{.*?"message"\s*:\s*"((?:[^"\\]|\\.)+)(?:".*\}|".*|(\\?$))/

/** What a failed turn says, on one line and as a person would read it. */
export const readableFailure = (content: string): string =>
  content
    .replace(/\s+/g, ' ')
    .replace(/^ ?(error|错误) ?[:：]/i, '')
    .replace(WRAPPED_REASON, (_, reason, cut) => (cut === undefined ? reason : `${reason}…`))
    .trim()
