import { chmodSync } from 'node:fs'
import { join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test, vi } from 'vitest'
import { freshProfile } from '../../toolchain/plugins/testing/freshProfile.ts'
import { egressResolved } from './egress.ts'
import { learnRegistries } from './packageRegistries.ts'

const PIP = `#!/bin/sh
if [ "$1" = install ]; then echo '  -i, --index-url <url>  Base URL (default https://me:****@Index.example/simple). More.
  --extra-index-url <url>  Extra URLs.'; fi
if [ "$1" = config ]; then echo "global.extra-index-url='https://a.example/simple http://b.example:8080'"; fi`

test("a task may ask the registries that the user's own npm and pip name, even for the first time", async () => {
  freshProfile()
  const PYTHON = '#!/bin/sh\necho https://files.example'
  const tools = tempFolder({ npm: '#!/bin/sh\necho https://npm.example/', pip3: PIP, python3: PYTHON })
  for (const name of ['npm', 'pip3', 'python3']) chmodSync(join(tools, name), 0o755)
  vi.stubEnv('PATH', tools)
  const before = egressResolved().list
  await learnRegistries()
  const hosts = ['npm', 'index', 'a', 'b', 'files'].map((name) => `${name}.example`)
  expect(egressResolved().list).toEqual([...before, ...hosts])
})
