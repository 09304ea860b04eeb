/**
 * Applications to one folder run one after another. It is the lock of the folder's repository, so no checkpoint is
 * taken or restored in the middle of one; the work must not take it again.
 */
export { withRepoLock as withApplyLock } from '../../git/run/repoQueue.ts'
