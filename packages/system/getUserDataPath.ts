import { homedir } from 'node:os'
import { resolve } from 'node:path'

/** The folder of every per-user store but the settings; `APPDATA` moves it. It need not exist yet. */
export const getUserDataPath = (): string =>
  resolve(process.env.APPDATA || resolve(homedir(), 'AppData', 'Roaming'), 'Pelorand')
