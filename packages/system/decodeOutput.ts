/** Turning what a child process wrote into text. */

const strictUtf8 = new TextDecoder('utf-8', { fatal: true })

/** UTF-8 where the bytes are valid UTF-8; else GBK on Windows and Latin-1 elsewhere. Never fails. */
export function decodeOutput(bytes: Uint8Array): string {
  try {
    return strictUtf8.decode(bytes)
  } catch {
    return process.platform === 'win32'
      ? new TextDecoder('gbk').decode(bytes)
      : Buffer.from(bytes).toString('latin1')
  }
}
