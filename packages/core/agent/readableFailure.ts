/** Services wrap their reason in JSON. */
const WRAPPED_REASON = /\{.*?"message"\s*:\s*"((?:[^"\\]|\\.)+)".*\}/

/** What a failed turn says, on one line and as a person would read it. */
export const readableFailure = (content: string): string =>
  content
    .replace(/\s+/g, ' ')
    .replace(/^ ?(error|错误) ?[:：]/i, '')
    .replace(WRAPPED_REASON, '$1')
    .trim()
