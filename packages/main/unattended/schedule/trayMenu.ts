/** What the tray says of scheduled tasks. */
import type { TrayMenu } from '@larkspan/shell/types.ts'
import { say } from '../../base/say.ts'
import { scheduleStatus, toggleAll } from './scheduleService.ts'
import { countEnabledTasks } from './store/tasks.ts'

type Entry = TrayMenu['entries'][number]

/** Always the same number of entries, as the tray needs it. */
export function scheduleTrayMenu(showWindow: () => void): {
  tooltip: string
  state: Entry[]
  masterSwitch: Entry
} {
  const { ready, running, enabled, pendingPatches } = scheduleStatus()
  // Each text takes its number as n, hence the small objects.
  const [tasks, pending] = [{ n: countEnabledTasks() }, { n: pendingPatches }]
  // Parts that do not apply are empty, and the join adds no space, so each text must bring its own
  // separator.
  const tooltip = [
    ready ? say('tray.schedule.tip', tasks) : 'Larkspan',
    running ? say('tray.schedule.tipRunning') : '',
    pending.n > 0 ? say('tray.schedule.tipPending', pending) : '',
  ]
  // Until the schedule is ready, the first entry says so, and the running line and the master
  // switch are hidden. The pending entry depends on its count alone, and choosing it shows the
  // window.
  return {
    tooltip: tooltip.join(''),
    state: [
      { label: say(ready ? 'tray.schedule.count' : 'tray.noSchedule', tasks) },
      { label: say(running ? 'tray.schedule.running' : 'tray.schedule.idle'), isHidden: !ready },
      { label: say('tray.schedule.pending', pending), isHidden: pending.n === 0, run: showWindow },
    ],
    masterSwitch: {
      label: say(enabled ? 'tray.schedule.pause' : 'tray.schedule.resume'),
      isHidden: !ready,
      run: toggleAll,
    },
  }
}
