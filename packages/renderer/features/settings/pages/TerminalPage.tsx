import { isWindows } from '../../../base/isWindows.ts'
import { useDraft, useDraftText } from '../settingsDraft.ts'
import { ChoiceRow } from './draftRows.tsx'

export function TerminalPage() {
  const t = useDraftText()
  const { terminalShell } = useDraft()
  const shells = isWindows
    ? {
        'powershell.exe': 'PowerShell',
        'cmd.exe': t('settings.shell.cmd'),
        pwsh: 'PowerShell 7 (pwsh)',
        bash: 'Bash (WSL / Git Bash)',
      }
    : { '/bin/bash': 'bash', zsh: 'zsh', '/bin/sh': 'sh', pwsh: 'PowerShell 7 (pwsh)' }
  const options = Object.entries(shells).map(([value, label]) => ({ value, label }))
  // One that was written into the settings file by hand.
  if (!Object.hasOwn(shells, terminalShell)) options.push({ value: terminalShell, label: terminalShell })
  return (
    <ChoiceRow
      setting="terminalShell"
      label="settings.shell"
      name="settings.shell.name"
      desc="settings.shell.desc"
      options={options}
    />
  )
}
