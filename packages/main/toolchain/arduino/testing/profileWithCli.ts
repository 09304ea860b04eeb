/** For tests: a user whose Arduino CLI is a shell script. */
import { chmodSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { vi } from 'vitest'
import { freshProfile } from '../../plugins/testing/freshProfile.ts'

/** Lasts for the running test. The CLI's data folder is `arduino`. */
export function profileWithCli(script: string, files: Record<string, string> = {}) {
  const profile = freshProfile({ 'bin/arduino-cli': `#!/bin/sh\n${script}\n`, 'arduino/': '', ...files })
  const bin = join(profile.home, 'bin')
  chmodSync(join(bin, 'arduino-cli'), 0o755)
  vi.stubEnv('PATH', bin + delimiter + process.env.PATH)
  return profile
}
