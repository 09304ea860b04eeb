/** What supervising the build daemon and asking the Arduino CLI cost beside the CLI itself. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { appRoot } from '@larkspan/main/base/folders.ts'
import { getFreePort } from '@larkspan/main/toolchain/backends/ports.ts'
import { runProcess } from '@larkspan/system/runProcess.ts'
import { startApp } from '../support/App.ts'
import { type Figure, median, time } from '../support/figures.ts'

const CLI = join(appRoot, 'tools', 'arduino-cli', 'arduino-cli')
const ROUNDS = 7

export async function measure(): Promise<Figure[]> {
  const { page, home, stop } = await startApp()
  const restart = () => page.evaluate((id) => roreruzOZI.backend.restart(id), ARDUINO_PLUGIN_ID)
  const search = () => page.evaluate(() => toolchainAPI.devicePanel.listItems('board', 'uno'))
  const bareSearch = () => runProcess(CLI, ['board', 'search', 'uno', '--json'], { env: home.env })
  const bareDaemon = async () => {
    const args = ['daemon', '--daemonize', '--port', String(await getFreePort())]
    const daemon = spawn(CLI, args, { env: home.env })
    await once(daemon.stdout, 'data')
    daemon.kill('SIGKILL')
  }
  try {
    return [
      await compare(
        'restarting the build daemon until it is ready',
        restart,
        'the daemon opening its port',
        bareDaemon,
      ),
      await compare('a board search in the device panel', search, 'its command line', bareSearch),
    ]
  } finally {
    await stop()
  }
}

async function compare(
  what: string,
  run: () => unknown,
  floor: string,
  runFloor: () => unknown,
): Promise<Figure> {
  const times: number[] = []
  const floorTimes: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    times.push(await time(run))
    floorTimes.push(await time(runFloor))
  }
  return { what, value: median(times), floor: { what: floor, value: median(floorTimes) } }
}
