/** A build that never ends by itself, for cancelling: its compilers wait at a pipe that nobody writes to. */
import { execFileSync, spawnSync } from 'node:child_process'
import { basename, join } from 'node:path'
import type { Home } from './Home.ts'

/** `source` is what makes a file stick; `countCompilers` finds those that work in this home. */
export function stuckSketch(home: Home) {
  const pipe = join(home.path, 'never.h')
  execFileSync('mkfifo', [pipe])
  const pattern = `cc1plus.*${basename(home.path)}`
  return {
    source: `#define NEVER "${pipe}"\n#include NEVER\n`,
    countCompilers: () => Number(spawnSync('pgrep', ['-c', '-f', pattern], { encoding: 'utf8' }).stdout),
  }
}
