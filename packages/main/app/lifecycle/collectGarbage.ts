/** Gives back what reading the program's own modules has left behind: a fifth of its memory. */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'

/** Node.js collects only when new things need the room, which in a program at rest can take for ever. */
export function collectGarbage(): void {
  // The one way to it in a process that was started without a flag.
  setFlagsFromString('--expose-gc')
  runInNewContext('gc')()
}
