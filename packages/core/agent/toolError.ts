/** How one of our own tools says that a call has failed, to the model and to the program at once. */

export interface FailedCall {
  text: string
  failed: true
}

export const toolError = (reason: string): FailedCall => ({ text: `Error: ${reason}`, failed: true })
