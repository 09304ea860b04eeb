import { Note } from '../../../base/kit/Note.tsx'
import { gitStore } from '../gitStore.ts'
import { VisibleNote } from '../VisibleNote.tsx'

/** The buttons at the top of the panel and in the commit box report here too. */
export function RemoteNotice() {
  const notice = gitStore((state) => state.remoteNotice)
  if (notice?.tone === 'error') return <VisibleNote text={notice.text} tone="error" />
  return <Note tone={notice?.tone}>{notice?.text}</Note>
}
