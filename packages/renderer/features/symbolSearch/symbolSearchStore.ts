import { makeStore } from '../../base/kit/makeStore.ts'

export const symbolSearchStore = makeStore(() => ({ isOpen: false }))
