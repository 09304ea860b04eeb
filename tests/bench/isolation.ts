/** The isolated copy of a project of 5,000 files, beside the bare tools, and what the core's loop feels of it. */
import { execFileSync } from 'node:child_process'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { workspaceBaseFor } from '@larkspan/main/git/checkpoints/workspaceBaseFor.ts'
import { Folder } from '@larkspan/main/git/testing/Folder.ts'
import {
  createIsolatedWorkspace,
  type IsolationOptions,
} from '@larkspan/main/unattended/isolation/createIsolatedWorkspace.ts'
import { type Figure, median, time } from '../support/figures.ts'
import { Home } from '../support/Home.ts'

const RUNS = 5
const FILES = Object.fromEntries(
  Array.from({ length: 5000 }, (_, n) => [`part${n % 50}/unit${n}.cpp`, `// ${n}`]),
)

/**
 * Compares two ways of making the copy on one project. The second needs a repository and a base
 * commit, so it comes after the project has been committed.
 */
export async function measure(): Promise<Figure[]> {
  const home = new Home()
  process.env.APPDATA = home.env.APPDATA
  try {
    const project = new Folder(home.makeSketch('Large', FILES))
    const target = join(home.path, 'bare')
    // Takes the bare command as a list and adds the target as its last argument. Each call yields
    // two figures: the time beside that command, and how long the loop stood still meanwhile.
    const compare = async (what: string, bare: string[], options?: IsolationOptions): Promise<Figure[]> => {
      const [ours, floors, stalls]: [number[], number[], number[]] = [[], [], []]
      for (let run = 0; run < RUNS; run++) {
        floors.push(
          await time(() =>
            execFileSync(bare[0]!, [...bare.slice(1), target], { cwd: project.root, stdio: 'pipe' }),
          ),
        )
        // The next round needs the path free. With the folder still there, cp would put its copy
        // inside it.
        rmSync(target, { recursive: true })
        const delay = monitorEventLoopDelay({ resolution: 1 })
        delay.enable()
        // The promise is kept because its result is needed again below, to dispose of the copy
        // outside the measured span.
        const making = createIsolatedWorkspace(project.root, options)
        ours.push(await time(() => making))
        delay.disable()
        stalls.push(delay.max / 1e6)
        await (await making).dispose()
      }
      const floor = { what: bare.join(' '), value: median(floors) }
      return [
        { what: `${what} of 5,000 files`, value: median(ours), floor, limit: 1.5 * floor.value },
        { what: `${what}: the loop's longest stand`, value: median(stalls), limit: 50 },
      ]
    }
    // Measured before init, so there is no .git folder for cp to copy along.
    const plain = await compare('Plain copy', ['cp', '-r', '.'])
    const base = await workspaceBaseFor(project.init().commit().root)
    // The rounds remove the worktree's folder without telling git, which still has the path
    // registered. The -f lets it be used again.
    return [...plain, ...(await compare('Worktree', ['git', 'worktree', 'add', '-f', '--detach'], { base }))]
  } finally {
    home.remove()
  }
}
