import { makeStore } from '../../../base/kit/makeStore.ts'
import { focusAI } from '../columnStore.ts'

/** How often the find bar has been asked for since it opened; 0 while it is closed. */
export const findStore = makeStore(() => ({ requestCount: 0 }))

export function openFind(): void {
  findStore.setState(({ requestCount }) => ({ requestCount: requestCount + 1 }))
}

export function closeFind(): void {
  findStore.setState({ requestCount: 0 })
  focusAI()
}
