/** The stand-in needs no network. A test plays a bad one with a file of that name in the data folder. */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { dataFolder } from './folders.ts'

export const INDEX_FAILURE = 'Error downloading index: dial tcp: no such host'

/** No index is on the disk, and none can be fetched. */
export const isOffline = (): boolean => existsSync(join(dataFolder, 'offline'))

/** The daemon's first `Init` is still fetching; a command line would fetch the same files at the same time. */
export const isDownloading = (): boolean => existsSync(join(dataFolder, 'downloading'))

/** A library's download stands still. */
export const isStalled = (): boolean => existsSync(join(dataFolder, 'stalled'))
