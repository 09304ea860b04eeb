/** The lines of a text with any line ends. An empty text has none; a final line end gives a last, empty line. */
export const splitLines = (text: string): string[] => (text === '' ? [] : text.split(/\r\n|\r|\n/))
