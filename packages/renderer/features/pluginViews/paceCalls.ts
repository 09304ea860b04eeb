/** Keeps a view that asks without end from holding up what the user asks the core for. */

const MAX_UNDER_WAY = 100
/** One that takes longer makes room for the next, which may be the one that cancels it. */
const MAKES_ROOM_MS = 1000

/** Answers the function through which all calls of a view go. They begin in their order, and only so many at a time. */
export function paceCalls() {
  let underWay = 0
  const waiting: (() => void)[] = []
  const makeRoom = () => {
    const next = waiting.shift()
    if (next) next()
    else underWay--
  }
  return async (call: () => Promise<unknown>): Promise<unknown> => {
    if (underWay < MAX_UNDER_WAY) underWay++
    else await new Promise<void>((resolve) => waiting.push(resolve))
    const answer = call()
    const patience = new Promise((resolve) => setTimeout(resolve, MAKES_ROOM_MS))
    void Promise.race([answer, patience]).then(makeRoom, makeRoom)
    return answer
  }
}
