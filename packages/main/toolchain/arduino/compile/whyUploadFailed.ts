/** An uploader has no diagnostics: the lines of its output that tell what went wrong take their place. */
import { cutText } from '@larkspan/core/text/cutText.ts'

const REASON =
  /\berror\b|\bno\b.*\bdevices?\b|can't|cannot|unable|denied|not in sync|not responding|failed|timeout|超时/i
/**
 * What uploads that work print too: a row of avrdude's table of settings, a port without a reset line, and command
 * lines, in which `-Wno-error=narrowing` would pass for an error.
 */
const NOISE = /^\s*Timeout\s*:|TIOCMGET|\s"?-[A-Za-z]\S*\s(.*\s)?"?-[A-Za-z]/
/** The CLI's last line tells only that the uploader has failed. */
const UPLOADER_EXIT = /uploading error: exit status/
const MAX_LENGTH = 500
const MAX_LINES = 4

/** Empty where none tells. */
export function whyUploadFailed(output: string): string {
  const lines = output.split('\n')
  // Some uploaders build first.
  const afterBuild = lines.slice(lines.findLastIndex((line) => line.startsWith('Sketch uses')) + 1)
  const telling = afterBuild.filter((line) => REASON.test(line) && !NOISE.test(line))
  const own = telling.filter((line) => !UPLOADER_EXIT.test(line))
  const reasons = new Set((own.length > 0 ? own : telling).map((line) => line.trim()))
  return cutText([...reasons].slice(0, MAX_LINES).join('\n'), MAX_LENGTH)
}
