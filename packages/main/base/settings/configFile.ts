/** `config.json` on the disk: encrypted where the system has a key store, else scrambled and without secrets. */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { AppConfig } from '@larkspan/core/settings/AppConfig.ts'
import type { Secrets } from '@larkspan/shell/types.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { stripSensitiveForWeakPersistence } from './stripSecrets.ts'

/** Tells a file whose key is out of reach from a damaged one. */
const ENCRYPTED_MARK = Buffer.from('LARKSPAN-ENCRYPTED-1\n')
const OWNER_ONLY = { mode: 0o600 }

export type ConfigReading =
  | { kind: 'read'; config: AppConfig }
  /** No file, or a damaged one that an earlier start has already backed up: it may be written. */
  | { kind: 'none' }
  /** The file must not be overwritten in this run. A damaged one has just been copied to `backup`. */
  | { kind: 'protected'; reason: 'settings.unreadable' | 'settings.keyMissing'; backup?: string }

/** Never throws. A damaged file is copied aside the first time it is met. */
export function readConfigFile(path: string, secrets: Secrets | undefined): ConfigReading {
  try {
    if (!existsSync(path)) return { kind: 'none' }
    const bytes = readFileSync(path)
    const isEncrypted = ENCRYPTED_MARK.equals(bytes.subarray(0, ENCRYPTED_MARK.length))
    if (isEncrypted && !secrets) return { kind: 'protected', reason: 'settings.keyMissing' }
    try {
      const text =
        isEncrypted && secrets
          ? secrets.decrypt(bytes.subarray(ENCRYPTED_MARK.length))
          : scramble(bytes.toString())
      return { kind: 'read', config: parseConfig(text) }
    } catch {
      if (hasBackup(path, bytes)) return { kind: 'none' }
      const backup = `${path}.bak-${Date.now()}`
      writeStoredFile(backup, bytes, OWNER_ONLY)
      console.warn(
        `[Config] load() 解密/解析失败，原文件已备份到 ${backup}（本会话不再保存配置，防覆盖丢失）`,
      )
      return { kind: 'protected', reason: 'settings.unreadable', backup }
    }
  } catch (error) {
    console.warn('[Config] load() exception, using defaults:', errorText(error))
    return { kind: 'protected', reason: 'settings.unreadable' }
  }
}

/** Throws what the disk says. */
export function writeConfigFile(path: string, config: AppConfig, secrets: Secrets | undefined): void {
  const content = secrets
    ? Buffer.concat([ENCRYPTED_MARK, secrets.encrypt(JSON.stringify(config, null, 2))])
    : scramble(JSON.stringify(stripSensitiveForWeakPersistence(config), null, 2))
  writeStoredFile(path, content, OWNER_ONLY)
}

function parseConfig(text: string): AppConfig {
  const stored: unknown = JSON.parse(text)
  if (!isRecord(stored)) throw new Error('config.json 结构非法（顶层非对象）')
  return {
    activeProvider: null,
    ...stored,
    providers: Array.isArray(stored.providers) ? stored.providers : [],
    extra: isRecord(stored.extra) ? stored.extra : {},
  }
}

function hasBackup(path: string, bytes: Buffer): boolean {
  return readdirSync(dirname(path))
    .filter((name) => name.startsWith(`${basename(path)}.bak-`))
    .some((name) => bytes.equals(readFileSync(join(dirname(path), name))))
}

/** Turns the 94 visible ASCII characters by half, so it is its own inverse. It hides nothing from anybody who cares. */
function scramble(text: string): string {
  return text.replace(/[!-~]/g, (character) =>
    String.fromCharCode(33 + ((character.charCodeAt(0) + 14) % 94)),
  )
}
