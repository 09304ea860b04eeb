/** `upload`: writes firmware that an earlier build has exported. */
import { basename, resolve } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import { resolveBoard } from '../catalogue/boards.ts'
import { installedPlatforms } from '../catalogue/platforms.ts'
import { filesIn } from '../folders.ts'
import { uploadFirmware } from '../uploadFirmware.ts'
import type { Command } from './Command.ts'

export const uploadCommand: Command = {
  flags: {
    fqbn: { type: 'string', short: 'b' },
    port: { type: 'string', short: 'p' },
    verify: { type: 'boolean', short: 't' },
    verbose: { type: 'boolean', short: 'v' },
    'input-dir': { type: 'string' },
  },
  operands: [0, 0],
  async run({ has, value }) {
    const folder = resolve(value('input-dir') ?? '.')
    const firmware = filesIn(folder).find((path) => path.endsWith('.hex'))
    if (!firmware) throw new Error(`Error during Upload: no firmware in ${folder}`)
    const { properties } = resolveBoard(value('fqbn') ?? '', installedPlatforms())
    const literals = { 'build.path': folder, 'build.project_name': basename(firmware, '.hex') }
    await uploadFirmware(
      { properties, literals },
      {
        port: value('port'),
        verify: has('verify'),
        verbose: has('verbose'),
        write: (text, stream) => process[stream].write(text),
      },
    ).catch((error) => {
      throw new Error(`Error during Upload: ${errorText(error)}`)
    })
  },
}
