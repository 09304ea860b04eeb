/** What the updater last reported. */
import type { UpdateStatus } from '@larkspan/core/channels/app.ts'
import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { showToast } from '../../base/kit/showToast.ts'

interface UpdateState extends Omit<UpdateStatus, 'status'> {
  status: UpdateStatus['status'] | 'idle'
  dismiss(): void
}

export const updateStore = makeStore<UpdateState>((set) => ({
  status: 'idle',
  dismiss: () => set({ status: 'idle', percent: undefined }),
}))

export const subscribeUpdateStatus = (): (() => void) =>
  bridge.update.onStatus((status) => updateStore.setState(status))

/** For a user who asks: where no download follows, a toast says why. */
export async function checkForUpdates(): Promise<void> {
  if ((await bridge.update.check()) === 'available') return
  const { message, dismiss } = updateStore.getState()
  showToast(message || t('update.upToDate'))
  dismiss()
}
