/** Writing firmware to a board, with the upload recipe of the board's platform. */
import { runProcess } from '@larkspan/system/runProcess.ts'
import type { Build } from './builder/buildSketch.ts'
import { quoteCommand, type Write } from './builder/Runner.ts'
import { expandRecipe, subtree } from './properties.ts'

interface UploadOptions {
  port: string | undefined
  verify: boolean
  verbose: boolean
  write: Write
}

/** Throws when the uploader fails; its own words have gone to `write` by then. */
export async function uploadFirmware(
  build: Pick<Build, 'properties' | 'literals'>,
  { port, verify, verbose, write }: UploadOptions,
): Promise<void> {
  if (!port) throw new Error('Failed uploading: no upload port provided')
  // The tool of another vendor's platform is named `vendor:tool`.
  const tool = build.properties.get('upload.tool')?.split(':').at(-1)
  const properties = new Map([...build.properties, ...subtree(build.properties, `tools.${tool}`)])
  properties.set('upload.verbose', verbose ? '{upload.params.verbose}' : '{upload.params.quiet}')
  properties.set('upload.verify', verify ? '{upload.params.verify}' : '{upload.params.noverify}')
  const command = expandRecipe('upload.pattern', properties, { ...build.literals, 'serial.port': port })
  if (verbose) write(`${quoteCommand(command)}\n`, 'stdout')
  const run = await runProcess(command[0]!, command.slice(1), { onOutput: write })
  if (!run.ok || run.code !== 0)
    throw new Error(`Failed uploading: uploading error: ${run.ok ? `exit status ${run.code}` : run.error}`)
}
