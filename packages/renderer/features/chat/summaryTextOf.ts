const FRAMED = /^<history-summary>\n(.*)\n<\/history-summary>/s

/** A compaction's summary as the user reads it, without the frame and the warning that are meant for the model. */
export const summaryTextOf = (content: string): string => FRAMED.exec(content)?.[1] ?? content
