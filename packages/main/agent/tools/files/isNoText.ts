import { looksBinary } from '@larkspan/system/decodeText.ts'

/** Some PDFs are made of letters alone, and what one says still does not stand in them. */
const OTHER_TOOLS_FILE = /\.(?:pdf|png|jpe?g|gif|webp|bmp)$/i

export const isNoText = (path: string, text: string): boolean =>
  OTHER_TOOLS_FILE.test(path) || looksBinary(text)
