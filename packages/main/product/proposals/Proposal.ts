/** What the agent's proposals have in common. Each is written unconfirmed: confirming is the user's act. */
import type { ProductFile } from '@larkspan/core/product/Product.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { ToolArgs } from '../../base/tools/toolContext.ts'
import { readProductFile } from '../productFiles.ts'

/** Answers what the model reads. A refusal is thrown, in words that let the model correct itself, before any write. */
export type Proposal = (
  root: string,
  args: ToolArgs,
  write: (file: ProductFile, text: string) => void,
) => string

/** What cannot be seen is not overwritten. */
export function readOrRefuse(root: string, file: ProductFile, consequence: string): string {
  try {
    return readProductFile(root, file)
  } catch (error) {
    throw new Error(`读取 ${file} 失败（${errorText(error)}）。${consequence}`)
  }
}

/** Models send null for an argument that they mean to leave out. */
export const isGiven = (value: unknown): boolean => value !== undefined && value !== null
