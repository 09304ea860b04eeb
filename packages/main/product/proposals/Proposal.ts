/** What the agent's proposals have in common. Each is written unconfirmed: confirming is the user's act. */
import type { MainTextKey } from '@larkspan/core/i18n/mainTexts.ts'
import type { ProductFile } from '@larkspan/core/product/Product.ts'
import { errorText } from '@larkspan/core/result.ts'
import { say } from '../../base/say.ts'
import type { ToolArgs } from '../../base/tools/toolContext.ts'
import { readProductFile } from '../productFiles.ts'

/** Answers what the model reads. A refusal is thrown, in words that let the model correct itself, before any write. */
export type Proposal = (
  root: string,
  args: ToolArgs,
  write: (file: ProductFile, text: string) => void,
) => string

/** What cannot be seen is not overwritten. */
export function readOrRefuse(root: string, file: ProductFile, consequence: MainTextKey): string {
  try {
    return readProductFile(root, file)
  } catch (error) {
    throw new Error(
      say('proposal.unreadable', { file, error: errorText(error), consequence: say(consequence) }),
    )
  }
}

export const joinNames = (names: readonly string[]): string => names.join(say('common.listSeparator'))

/** Models send null for an argument that they mean to leave out. */
export const isGiven = (value: unknown): boolean => value !== undefined && value !== null
