/** The two lines on flash and memory that end a build. */
import type { Properties } from '../properties.ts'
import type { Write } from './Runner.ts'

/** Prints what the size program found, and throws when the sketch does not fit the board. */
export function reportSizes(report: string, properties: Properties, write: Write): void {
  const measure = (pattern: string, limit: string) => {
    const sections = report.matchAll(new RegExp(properties.get(pattern) ?? '(?!)', 'gm'))
    const used = [...sections].reduce((sum, [, bytes]) => sum + Number(bytes), 0)
    const most = Number(properties.get(limit) ?? 0)
    return { used, most, share: `${used} bytes (${Math.floor((100 * used) / most)}%)` }
  }
  const flash = measure('recipe.size.regex', 'upload.maximum_size')
  const ram = measure('recipe.size.regex.data', 'upload.maximum_data_size')

  if (flash.most)
    write(`Sketch uses ${flash.share} of program storage space. Maximum is ${flash.most} bytes.\n`, 'stdout')
  if (ram.most) {
    const left = `leaving ${ram.most - ram.used} bytes for local variables`
    write(
      `Global variables use ${ram.share} of dynamic memory, ${left}. Maximum is ${ram.most} bytes.\n`,
      'stdout',
    )
  }
  if (flash.most && flash.used > flash.most) throw new Error('text section exceeds available space in board')
  if (ram.most && ram.used > ram.most) throw new Error('data section exceeds available space in board')
}
