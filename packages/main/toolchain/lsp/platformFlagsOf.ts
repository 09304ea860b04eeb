/** What a board's compiler knows without being told, and clang does not: its processor and its standard headers. */
import { resolve } from 'node:path'
import { runProcess } from '@larkspan/system/runProcess.ts'

/** Given a target that it does not know, clang reads no code at all. Older ones lack Xtensa, for example. */
const KNOWN_TARGET = /^Target: ((?:avr|arm|riscv)\S*)/m
/** Where clang may lack the processor: its types have the same sizes. */
export const STAND_IN_TARGET = '--target=i386-unknown-elf'
/** These headers are written for GCC alone; clang brings its own. */
const GCC_INTERNALS = /[/\\]gcc[/\\][^/\\]+[/\\][^/\\]+[/\\]include(-fixed)?$/
/** Else clang mixes this machine's headers in, and avr-libc hides `UINT16_MAX` and its like from C++. */
const OWN_HEADERS_ONLY = ['-nostdlibinc', '-D__STDC_LIMIT_MACROS', '-D__STDC_CONSTANT_MACROS']

export async function platformFlagsOf(compiler: string, signal: AbortSignal): Promise<string[]> {
  const env = { ...process.env, LC_ALL: 'C' }
  const run = await runProcess(compiler, ['-xc++', '-E', '-dM', '-v', '-'], {
    env,
    signal,
    timeoutMs: 10_000,
  })
  const [report, macros] = run.ok ? [run.stderr, run.stdout] : ['', '']
  const target = KNOWN_TARGET.exec(report)?.[1]
  const searchList = /<\.\.\.> search starts here:([\s\S]*)End of search list/.exec(report)?.[1] ?? ''
  const folders = (searchList.match(/\S.*/g) ?? []).map((folder) => resolve(folder))
  return [
    ...(target ? [`--target=${target}`] : standInFor(report, macros)),
    ...(folders.length > 0 ? OWN_HEADERS_ONLY : []),
    ...folders.filter((folder) => !GCC_INTERNALS.test(folder)).map((folder) => `-isystem${folder}`),
  ]
}

/** With the names by which code knows the real processor. */
function standInFor(report: string, macros: string): string[] {
  const processor = /^Target: (\w+)/m.exec(report)?.[1]
  if (!processor || !/ __SIZEOF_POINTER__ 4\b/.test(macros)) return []
  const names = macros.matchAll(new RegExp(`^#define (_+${processor}\\w*) (.*)`, 'gim'))
  return [
    STAND_IN_TARGET,
    '-malign-double',
    ...(macros.includes(' __CHAR_UNSIGNED__ ') ? ['-funsigned-char'] : []),
    ...Array.from(names, ([, name, value]) => `-D${name}=${value}`),
  ]
}
