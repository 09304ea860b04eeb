/** The button and the drop-down menu that run plugin commands. Their arguments are taken at the click. */
import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { Menu } from '../../base/kit/Menu.tsx'
import { PluginIcon } from '../../base/kit/PluginIcon.tsx'
import { showToast } from '../../base/kit/showToast.ts'
import { type CommandArgs, runPluginCommand } from '../plugins/pluginCommands.ts'
import type { PluginCommandEntry } from '../plugins/pluginContributionStore.ts'
import './pluginPanel.css'

interface Props {
  entry: PluginCommandEntry
  getArgs: () => CommandArgs
  /** Why the command cannot run now. The button stays clickable, so that a click can tell. */
  refusal?: string
}

export function CommandButton({ entry, getArgs, refusal }: Props) {
  const [isRunning, setRunning] = useState(false)

  async function run() {
    // Ends before the running state is set and before the arguments are collected, so a refused
    // click only shows the reason.
    if (refusal) return showToast(refusal)
    setRunning(true)
    await runPluginCommand(entry, getArgs())
    setRunning(false)
  }

  // A refusal sets only aria-disabled, since a button that is really disabled would get no click
  // and could not tell the reason. `disabled` is kept for the time of a run, where it stops a
  // second start.
  return (
    <IconButton
      size="sm"
      label={entry.command.title}
      title={refusal ?? entry.command.title}
      icon={<PluginIcon icon={entry.command.icon} />}
      aria-disabled={!!refusal}
      disabled={isRunning}
      onClick={run}
    />
  )
}

export function MoreMenu({
  entries,
  getArgs,
}: {
  entries: PluginCommandEntry[]
  getArgs: () => CommandArgs
}) {
  const t = useText()
  // Both the open flag and the position: null means closed. A trigger with left 40 and bottom 120
  // opens the menu at x 40, y 120, measured anew at each click.
  const [trigger, setTrigger] = useState<DOMRect | null>(null)
  // The plugin's name goes in front, so that equal titles from different plugins can be told
  // apart.
  const items = entries.map((entry) => ({
    label: `[${entry.pluginName}] ${entry.command.title}`,
    icon: <PluginIcon icon={entry.command.icon} size={13} />,
    run: () => runPluginCommand(entry, getArgs()),
  }))
  return (
    <>
      <IconButton
        size="sm"
        label={t('command.more')}
        icon={<ChevronDown />}
        aria-haspopup="menu"
        onClick={(click) => setTrigger(click.currentTarget.getBoundingClientRect())}
      />
      {trigger && (
        <Menu at={{ x: trigger.left, y: trigger.bottom }} groups={[items]} onClose={() => setTrigger(null)} />
      )}
    </>
  )
}
