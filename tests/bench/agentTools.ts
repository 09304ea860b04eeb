/** What the agent's search and its undo cost beside reading and writing the same files, and how long they hold the core. */
import { spawnSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as delay } from 'node:timers/promises'
import { FileChangeTracker } from '@larkspan/engine/changes/FileChangeTracker.ts'
import { createExecuteTool } from '@larkspan/main/agent/tools/createExecuteTool.ts'
import { findProgram } from '@larkspan/system/findProgram.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { type Figure, median, time } from '../support/figures.ts'

const ROUNDS = 7
const SOURCE = '  int level = analogRead(A0) * factor; // scale the reading of the probe to percent\n'.repeat(
  40,
)
const BACKTRACKS = '(\\w+\\s?)*;$'

export async function measure(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'larkspan-'))
  const { APPDATA } = process.env
  process.env.APPDATA = home
  try {
    const workspace = join(home, 'workspace')
    const paths = Array.from({ length: 5000 }, (_, n) => join(workspace, `lib${n % 100}`, `${n}.cpp`))
    for (const [n, path] of paths.entries()) {
      mkdirSync(dirname(path), { recursive: true })
      writeFileSync(path, n % 100 === 0 ? `${SOURCE}pinMode(${n}, OUTPUT);\n` : SOURCE)
    }
    return [...(await searching(workspace, paths)), await undoing(workspace, paths.slice(0, 100))]
  } finally {
    if (APPDATA === undefined) delete process.env.APPDATA
    else process.env.APPDATA = APPDATA
    rmSync(home, { recursive: true })
  }
}

async function searching(workspace: string, paths: string[]): Promise<Figure[]> {
  const search = (pattern: string, signal?: AbortSignal) =>
    toolsIn(workspace, signal)('search_files', { pattern }, {})
  const readAll = () => paths.map((path) => readFileSync(path, 'utf8').length)
  const figures = [
    await compare('search_files, a word in 5,000 files', () => search('pinMode'), 'reading them', readAll, 2),
    await compare(
      'search_files, an expression in 5,000 files',
      () => search('pin\\w+\\(\\d'),
      'reading them',
      readAll,
      2,
    ),
  ]
  if (findProgram('rg')) {
    const ripgrep = () => spawnSync('rg', ['-i', 'pinMode', workspace])
    figures.push(await compare('ripgrep, the same word', ripgrep, 'reading them', readAll))
  }

  const stalls = monitorEventLoopDelay({ resolution: 1 })
  stalls.enable()
  for (const pattern of [BACKTRACKS, '(\\w+\\s?)*(?=;;)', '.']) await search(pattern)
  await delay(5)
  stalls.disable()
  figures.push({ what: 'longest stall: hostile patterns', value: stalls.max / 1e6, limit: 50 })

  const stop = new AbortController()
  const stopped = search(BACKTRACKS, stop.signal)
  await delay(40)
  stop.abort()
  return [
    ...figures,
    { what: 'from Stop to the end of a search', value: await time(() => stopped), limit: 500 },
  ]
}

function undoing(workspace: string, paths: string[]): Promise<Figure> {
  const tracker = new FileChangeTracker()
  tracker.setTurnsDir(join(workspace, '.turns'))
  const turnAndUndo = async () => {
    // In one run, the undo would count as somebody else's change, and the next write be refused.
    const execute = toolsIn(workspace, undefined, tracker)
    tracker.startTurn({ sessionId: 'bench' })
    for (const path of paths)
      await execute('write_file', { file_path: path, content: `// new\n${SOURCE}` }, {})
    tracker.endTurn()
    await tracker.undoLastTurn('bench')
  }
  const writeAll = () => paths.map((path) => writeStoredFile(path, SOURCE))
  return compare('a turn that changes 100 files, and its undo', turnAndUndo, 'writing them once', writeAll, 3)
}

function toolsIn(workspacePath: string, signal = new AbortController().signal, tracker?: FileChangeTracker) {
  return createExecuteTool({ scope: { workspacePath, projectPath: '', fqbn: '', port: '' }, signal, tracker })
}

async function compare(
  what: string,
  run: () => unknown,
  floor: string,
  runFloor: () => unknown,
  maxRatio?: number,
): Promise<Figure> {
  const [times, floorTimes]: [number[], number[]] = [[], []]
  for (let round = 0; round < ROUNDS; round++) {
    times.push(await time(run))
    floorTimes.push(await time(runFloor))
  }
  const value = median(floorTimes)
  return { what, value: median(times), floor: { what: floor, value }, limit: maxRatio && maxRatio * value }
}
