/** The entry of the thread that tries a model's pattern on a log: `(\w+\s?)*;$` would hold the core process for years. */
import { parentPort, workerData } from 'node:worker_threads'

const { lines, pattern }: { lines: string[]; pattern: string } = workerData
const [text, expression] = [pattern.toLowerCase(), toExpression()]
parentPort!.postMessage(lines.filter((line) => line.toLowerCase().includes(text) || expression?.test(line)))

function toExpression(): RegExp | undefined {
  try {
    return new RegExp(pattern, 'i')
  } catch {
    return undefined // then it counts as plain text only
  }
}
