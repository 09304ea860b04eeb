import { makeStore } from '../../base/kit/makeStore.ts'

export const paletteStore = makeStore(() => ({ isOpen: false }))
