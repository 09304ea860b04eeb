/** `compile`: builds a sketch, and on request uploads it. */
import { resolve } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import { buildSketch } from '../builder/buildSketch.ts'
import { buildLibraries, librariesIn } from '../catalogue/libraries.ts'
import { installedPlatforms } from '../catalogue/platforms.ts'
import { uploadFirmware } from '../uploadFirmware.ts'
import type { Command } from './Command.ts'

export const compileCommand: Command = {
  flags: {
    fqbn: { type: 'string', short: 'b' },
    port: { type: 'string', short: 'p' },
    upload: { type: 'boolean', short: 'u' },
    verify: { type: 'boolean', short: 't' },
    verbose: { type: 'boolean', short: 'v' },
    warnings: { type: 'string' },
    libraries: { type: 'string', multiple: true },
    'build-path': { type: 'string' },
    'only-compilation-database': { type: 'boolean' },
  },
  operands: [0, 1],
  async run({ operands, has, value }) {
    const write = (text: string, stream: 'stdout' | 'stderr') => process[stream].write(text)
    const verbose = has('verbose')
    const named = value('libraries')?.split(',') ?? []
    const build = await buildSketch({
      fqbn: value('fqbn') ?? '',
      sketchPath: resolve(operands[0] ?? '.'),
      buildPath: value('build-path'),
      platforms: installedPlatforms(),
      libraries: [...named.flatMap(librariesIn), ...buildLibraries()],
      databaseOnly: has('only-compilation-database'),
      warnings: value('warnings'),
      verbose,
      write,
    }).catch((error) => {
      throw new Error(`Error during build: ${errorText(error)}`)
    })
    if (has('upload'))
      await uploadFirmware(build, { port: value('port'), verify: has('verify'), verbose, write }).catch(
        (error) => {
          throw new Error(`Error during Upload: ${errorText(error)}`)
        },
      )
  },
}
