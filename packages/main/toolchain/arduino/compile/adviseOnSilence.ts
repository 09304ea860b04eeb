/** What to try when a board does not answer its uploader. */
import { say } from '../../../base/say.ts'
import { getBoardDetails } from '../boards/boardService.ts'

const NO_ANSWER = /not in sync|not responding|_recv\(\).*timeout/

/**
 * Old boards, most of all cheap Nanos, need an option of their own, which looks just the same; else another board than
 * the chosen one is at the port.
 */
export async function adviseOnSilence(reason: string, fqbn: string): Promise<string[]> {
  if (!NO_ANSWER.test(reason)) return []
  const { name: board, configOptions } = await getBoardDetails(fqbn)
  const old = configOptions
    .flatMap(({ label: option, values }) => values.map((value) => ({ ...value, option })))
    .find(({ label, selected }) => /old bootloader/i.test(label) && !selected)
  return [
    ...(old ? [say('upload.tryOldBootloader', { option: old.option, value: old.label })] : []),
    say('upload.noAnswer', { board }),
  ]
}
